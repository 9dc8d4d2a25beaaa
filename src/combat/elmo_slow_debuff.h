#pragma once
#include "engine/component.h"

// Elmo's Fire slows the ship that it burns on.
class ElmoSlowDebuff : public Component {
 public:
  void ApplySlow() {}                           // on the server, by each hit anew
  void StartClientEffect(float /*seconds*/) {}  // the lightning

  bool IsSlowActive() const { return false; }
  float GetSlowTimeRemaining() const { return 0; }
};
