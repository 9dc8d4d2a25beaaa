#pragma once
#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class MeshRenderer;
class Particles;

// The lightning around a ship that Elmo's Fire slows. It strikes anew twenty times a second, fades
// in the end and is gone by itself.
class ElmoLightningEffect : public Component, public TransientEffect {
 public:
  static ElmoLightningEffect& Spawn(Object& ship, float seconds);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Kind;
  struct Light;
  void Strike();
  void AddBolt(const Kind& kind, Vec2 from, float angle, float length);
  void AddLine(const Kind& kind, const Light& light, Vec2 from, Vec2 way);

  Ref<MeshRenderer> bolts;  // all in one mesh, whose memory they use again and again
  Ref<Particles> sparks;
  float lifetime = 0, age = 0, sinceStrike = 0;
};
