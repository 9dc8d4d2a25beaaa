#pragma once
#include "net/net_component.h"

// The speed stone.
class SpeedBoostAbility : public NetComponent {
 public:
  bool isBoostActive = false;
  float speedBoostMultiplier = 0;  // added to the speed: 0.3 = 30 % faster
  void ClearAllTrailParticles() {}
  void ActivateBoostFromHotbar() {}
};
