#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class Sprite;
class SpriteRenderer;

// What a shot looks like where it hits: a few pictures, one after the other.
class ImpactEffect : public Component, public TransientEffect {
 public:
  static void Spawn(Vec3 place, bool isCrit);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  Ref<SpriteRenderer> picture;
  const std::vector<Sprite>* pictures = nullptr;
  float age = 0;
};
