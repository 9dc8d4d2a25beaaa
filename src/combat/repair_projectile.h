#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A spark in flight to a ship or tower that somebody mends.
class RepairProjectile : public Component {
 public:
  static void SpawnVolleyTracking(Vec3 /*from*/, Object& /*target*/, int /*count*/,
                                  Object* /*source*/, int /*healAmount*/, bool /*hasGunpowder*/) {}
};
