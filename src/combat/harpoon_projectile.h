/*
 * Adds to the common flight what a harpoon shows on arrival; both fields are set anew for each
 * throw.
 */
#pragma once
#include "combat/flying_shot.h"
#include "combat/hit_number.h"

// A harpoon in flight.
class HarpoonProjectile : public FlyingShot {
 public:
  static void SpawnHarpoonTracking(Vec3 from, Object& target, int damage, const Color& damageColor,
                                   bool bloodOnImpact);

 private:
  void Arrive(Vec3 place) override;

  HitNumber hit;
  bool bloodOnImpact = false;
};
