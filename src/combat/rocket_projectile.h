/*
 * Declares the burning shot that carries its hit number along until it arrives.
 */
#pragma once
#include "combat/burning_shot.h"
#include "combat/hit_number.h"

// A rocket in flight.
class RocketProjectile : public BurningShot {
 public:
  static void SpawnRocketTracking(Vec3 from, Object& target, Object* source, int damage,
                                  const Color& damageColor);

 private:
  void Arrive(Vec3 place) override;

  // Set anew at each launch, because shots are reused.
  HitNumber hit;
};
