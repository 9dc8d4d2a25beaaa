/*
 * Fills both halves of a sprite set from one resource by building each picture's name from a
 * prefix and a heading.
 */
#include "player/elite_sprite_set.h"

#include "engine/fields.h"
#include "engine/text.h"

auto EliteSpriteSet::LoadFrames(const std::string& path, std::string_view prefix) -> Frames {
  // In the order of the enum Frame, because the same index picks the name and the place in the
  // array.
  static constexpr const char* names[FrameCount] = {"up1",    "up2",     "down1",    "down2",
                                                    "left1",  "left2",   "right1",   "right2",
                                                    "upLeft", "upRight", "downLeft", "downRight"};
  Frames frames;
  for (size_t i = 0; i < FrameCount; ++i) frames[i] = Sprites::Load(path, Concat(prefix, names[i]));
  return frames;
}

EliteSpriteSet EliteSpriteSet::Load(const std::string& path) {
  // Up1, for instance, is "up1" in the raised half and "low_up1" in the lowered one.
  return {LoadFrames(path, ""), LoadFrames(path, "low_")};
}

void ReadField(const Json& json, EliteSpriteSet& value) {
  value = EliteSpriteSet::Load(json.AsText());
}
