#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A fireball of Elmo's Fire in flight. The ship that it hits is struck by lightning.
class ElmoProjectile : public Component {
 public:
  static void SpawnElmoTracking(Vec3 /*from*/, Object& /*target*/, Object* /*source*/) {}
  static bool HasActiveProjectileFor(const Object& /*target*/) { return false; }
};
