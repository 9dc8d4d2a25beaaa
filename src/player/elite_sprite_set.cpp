#include "player/elite_sprite_set.h"

#include "engine/fields.h"

EliteSpriteSet EliteSpriteSet::Load(const std::string& path) {
  static constexpr const char* names[FrameCount] = {"up1",    "up2",     "down1",    "down2",
                                                    "left1",  "left2",   "right1",   "right2",
                                                    "upLeft", "upRight", "downLeft", "downRight"};
  EliteSpriteSet set;
  for (size_t i = 0; i < FrameCount; ++i) {
    set.raised[i] = Sprites::Load(path, names[i]);
    set.lowered[i] = Sprites::Load(path, std::string("low_") + names[i]);
  }
  return set;
}

void ReadField(const Json& json, EliteSpriteSet& value) {
  value = EliteSpriteSet::Load(json.AsText());
}
