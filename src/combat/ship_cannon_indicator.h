#pragma once
#include "engine/component.h"

// The cannon sign beside the own ship while it attacks.
class ShipCannonIndicator : public Component {
 public:
  void ShowCannonFlash() {}  // at every volley
  void HideCannon() {}
};
