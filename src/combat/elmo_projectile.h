#pragma once
#include "combat/burning_shot.h"

// A fireball of Elmo's Fire in flight. The ship that it hits is struck by lightning.
class ElmoProjectile : public BurningShot {
 public:
  static void SpawnElmoTracking(Vec3 from, Object& target, Object* source);
  static bool HasActiveProjectileFor(const Object& target);

 private:
  Vec3 PlaceAt(float time) const override;
  void Arrive(Vec3 place) override;

  float phase = 0, pace = 0, sway = 0;  // of its wobbling
};
