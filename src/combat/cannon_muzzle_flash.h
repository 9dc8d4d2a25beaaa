#pragma once
#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class SpriteRenderer;

// The flash of a cannon that fires. It moves with the ship.
class CannonMuzzleFlash : public Component, public TransientEffect {
 public:
  static void Spawn(Vec3 muzzle, Vec2 fireDir, Object* ship);

  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  Ref<SpriteRenderer> picture;
  Ref<Object> ship;
  Vec3 fromShip;
  float age = 0;
};
