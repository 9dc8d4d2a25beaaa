#pragma once
#include <algorithm>

#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class Sprite;
class SpriteRenderer;

// What flies from a ship to a target: it rises and falls, points to where it flies, and follows the
// target. Each kind derives from it and shows in Arrive what comes of a hit. Then the shot waits in
// UniversalObjectPool for its next flight.
class FlyingShot : public Component, public TransientEffect {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 protected:
  // How long and how high a kind flies: by the distance, within limits. Seconds and world units.
  struct Way {
    float speed, shortest, longest;
    float steepness, lowest, highest;
  };
  struct Start {
    Vec3 from;
    Object& target;
    Object* ship = nullptr;  // from where it flies if it has to wait; may be gone by then
    float delay = 0;         // seconds
    Vec2 aside = {};         // it hits this far from the target's middle
    bool isTied = false;     // the ship draws its way along
  };
  // Where it is so many seconds after it left.
  virtual Vec3 PlaceAt(float time) const;
  float Progress(float time) const { return std::min(time / duration, 1.f); }
  void Launch(const Way& way, const Start& start, const Sprite& sprite, float size = 1);
  virtual void Arrive(Vec3 place) = 0;
  Object* Target() const { return target.Get(); }

 private:
  void Leave(Vec3 from);

  Ref<SpriteRenderer> picture;
  const Way* way = nullptr;
  Vec3 from, to, aside;
  Ref<Object> target, ship;
  bool isTied = false;
  float delay = 0, age = 0, duration = 1, height = 0;
};
