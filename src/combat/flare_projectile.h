#pragma once
#include "combat/flying_shot.h"
#include "combat/hit_number.h"

// A flare in flight, which ships fire like cannonballs, one after the other.
class FlareProjectile : public FlyingShot {
 public:
  static void SpawnVolleyTracking(Vec3 from, Object& target, int count, bool isCrit, int damage,
                                  const Color& damageColor, Object* sourceShip, bool hasGunpowder,
                                  bool hasArmor);

 private:
  void Arrive(Vec3 place) override;

  HitNumber hit;
};
