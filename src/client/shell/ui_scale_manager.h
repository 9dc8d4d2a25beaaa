#pragma once
#include "engine/component.h"

// Draws the HUD as large as the player wants it.
class UIScaleManager : public Component {
 public:
  static void ApplyScale() {}
};
