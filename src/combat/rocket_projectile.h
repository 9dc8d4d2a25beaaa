#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A rocket in flight.
class RocketProjectile : public Component {
 public:
  static void SpawnRocketTracking(Vec3 /*from*/, Object& /*target*/, Object* /*source*/,
                                  int /*damage*/, const Color& /*damageColor*/) {}
};
