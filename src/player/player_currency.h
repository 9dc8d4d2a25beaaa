#pragma once
#include "net/net_component.h"

// What a player has earned.
class PlayerCurrency : public NetComponent {
 public:
  double lastLegitimateTeleportTime = 0;  // the server put the ship where it is
};
