#include "npc/npc_health_bar.h"

#include "engine/draw/glyph_atlas.h"

// From the same texture as the names beside the bars, so that all of them are drawn in one piece.
const Sprite& NpcHealthBar::GetSharedWhiteSprite() { return GlyphAtlas::Get().White(); }
