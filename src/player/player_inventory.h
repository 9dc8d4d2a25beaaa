#pragma once
#include "net/net_component.h"

// What a player owns.
class PlayerInventory : public NetComponent {
 public:
  float GetSailSpeedMultiplier() const { return 1; }
};
