#pragma once
#include "engine/component.h"

// Elmo's fire slows the ship that it burns on.
class ElmoSlowDebuff : public Component {
 public:
  bool IsSlowActive() const { return false; }
};
