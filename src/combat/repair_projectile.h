#pragma once
#include "combat/flying_shot.h"

// A spark in flight to a ship or tower that somebody mends.
class RepairProjectile : public FlyingShot {
 public:
  static void SpawnVolleyTracking(Vec3 from, Object& target, int count, Object* source,
                                  int healAmount, bool hasGunpowder);

  void OnCreate() override;

 private:
  void Arrive(Vec3 place) override;

  int healAmount = 0;  // that it shows
  bool hasGunpowder = false;
};
