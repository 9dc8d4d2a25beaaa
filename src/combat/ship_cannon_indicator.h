#pragma once
#include "engine/component.h"

class SpriteRenderer;

// The cannon sign beside the own ship while it attacks. It darkens with every volley.
class ShipCannonIndicator : public Component {
 public:
  void ShowCannonFlash();  // at every volley
  void HideCannon();

  void OnStart() override;
  void OnLateUpdate() override;

 private:
  Ref<SpriteRenderer> sign;
  bool isShown = false;
  double lastVolley = 0;
};
