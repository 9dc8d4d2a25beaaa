#pragma once
#include "combat/flying_shot.h"
#include "combat/hit_number.h"

// A cannonball in flight, as clients show it.
class CannonballProjectile : public FlyingShot {
 public:
  // They follow the target. The first one to arrive shows the damage, with the signs of what raised
  // or softened it. The balls of a natural volley hit here and there.
  static void SpawnVolleyTracking(Vec3 from, Object& target, int count, bool isCrit, int damage,
                                  const Color& damageColor, Object* sourceShip, bool hasGunpowder,
                                  bool hasArmor, bool naturalVolley);

  // Where a shot leaves the ship, for all that its cannons fire: to the side of the target.
  struct MuzzleBasis {
    Vec2 fireDir, shipForward;
  };
  static MuzzleBasis GetMuzzleBasis(Vec3 from, Vec3 to, const Object* sourceShip);
  static Vec3 AtRail(Vec2 fireDir);  // from the ship's place

 private:
  void Arrive(Vec3 place) override;

  HitNumber hit;
};
