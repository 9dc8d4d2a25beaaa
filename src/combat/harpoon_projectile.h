#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A harpoon in flight.
class HarpoonProjectile : public Component {
 public:
  static void SpawnHarpoonTracking(Vec3 /*from*/, Object& /*target*/, int /*damage*/,
                                   const Color& /*damageColor*/, bool /*bloodOnImpact*/) {}
};
