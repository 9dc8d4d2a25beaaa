#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class Particles;
class SpriteRenderer;

// What a ship under way does to the water: its bow throws up foam, which spreads behind it to both
// sides of a bubbling track.
class ShipWake : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Emit(Vec2 course);

  Ref<SpriteRenderer> hull;
  Ref<Particles> foam;
  double nextFoam = 0;
};
