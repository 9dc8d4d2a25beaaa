#pragma once
#include "net/net_component.h"

// A player's elite ships.
class PlayerElite : public NetComponent {
 public:
  int GetCannonCapacity() const { return 25; }
  float GetSpeedMultiplier() const { return 1; }
};
