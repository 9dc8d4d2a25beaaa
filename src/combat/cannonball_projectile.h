#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A cannonball in flight, as clients show it.
class CannonballProjectile : public Component {
 public:
  // They follow the target. The first one to arrive shows the damage, with the signs of what raised
  // or softened it. The balls of a natural volley hit here and there.
  static void SpawnVolleyTracking(Vec3 /*from*/, Object& /*target*/, int /*count*/, bool /*isCrit*/,
                                  int /*damage*/, const Color& /*damageColor*/,
                                  Object* /*sourceShip*/, bool /*hasGunpowder*/, bool /*hasArmor*/,
                                  bool /*naturalVolley*/) {}

  // Where a shot leaves the ship, for all that its cannons fire.
  struct MuzzleBasis {
    Vec2 fireDir, shipForward;
  };
  static MuzzleBasis GetMuzzleBasis(Vec3 /*from*/, Vec3 /*to*/, const Object* /*sourceShip*/) {
    return {};
  }
  static int GetMuzzleSortingOrder(const Object* /*sourceShip*/) { return 0; }
};
