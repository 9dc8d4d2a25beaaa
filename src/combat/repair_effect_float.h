#pragma once
#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class SpriteRenderer;

// A few stars that rise from a ship while it mends itself.
class RepairEffectFloat : public Component, public TransientEffect {
 public:
  static void Spawn(Vec3 place);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  Ref<SpriteRenderer> picture;
  float age = 0;
};
