#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A flare in flight, which ships fire like cannonballs.
class FlareProjectile : public Component {
 public:
  static void SpawnVolleyTracking(Vec3 /*from*/, Object& /*target*/, int /*count*/, bool /*isCrit*/,
                                  int /*damage*/, const Color& /*damageColor*/,
                                  Object* /*sourceShip*/, bool /*hasGunpowder*/,
                                  bool /*hasArmor*/) {}
};
