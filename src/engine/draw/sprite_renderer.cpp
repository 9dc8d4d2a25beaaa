/*
 * Adds the sprite to the fields of Visual and hands it to the painter together with the tint.
 */
#include "engine/draw/sprite_renderer.h"

#include "engine/draw/painter.h"
#include "engine/fields.h"

static const Registered<SpriteRenderer> registered;

void SpriteRenderer::Fields(FieldVisitor& field) {
  Visual::Fields(field);
  field("sprite", sprite);
}

void SpriteRenderer::Draw(Painter& painter, const Affine& toScreen) const {
  painter.Draw(sprite, toScreen, Tint());
}
