#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// What a shot looks like where it hits.
class ImpactEffect : public Component {
 public:
  static void Spawn(Vec3 /*position*/, bool /*isCrit*/) {}
};
