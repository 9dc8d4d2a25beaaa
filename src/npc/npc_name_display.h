#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// The name under a computer ship or creature.
class NpcNameDisplay : public Component {
 public:
  Vec3 nameOffset{0, -0.55f};

  void SetVisible(bool /*visible*/) {}
};
