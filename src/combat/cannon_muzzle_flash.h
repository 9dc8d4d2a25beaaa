#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// The flash of a cannon that fires.
class CannonMuzzleFlash : public Component {
 public:
  static void Spawn(Vec3 /*position*/, Vec2 /*fireDir*/, float /*scale*/, int /*sortingOrder*/,
                    Object* /*follow*/) {}
};
