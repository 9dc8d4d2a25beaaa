#pragma once
#include "combat/ship_sign.h"

// The cannon sign beside the own ship while it attacks. It darkens with every volley.
class ShipCannonIndicator : public ShipSign {
 public:
  ShipCannonIndicator() : ShipSign("CannonIndicator", "ShipIcons/cannonanija", {-1.1f, 0.1f}) {}

  void ShowCannonFlash();  // at every volley
  void HideCannon();

  void OnLateUpdate() override;

 private:
  bool isShown = false;
  double lastVolley = 0;
};
