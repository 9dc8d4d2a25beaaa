#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// The blood of a sea animal in the water.
class BloodSplatterEffect : public Component {
 public:
  static void Spawn(Vec3 /*position*/) {}
};
