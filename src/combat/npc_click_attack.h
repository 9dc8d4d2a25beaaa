#pragma once
#include <cmath>

#include "net/net_component.h"

// The player's cannons.
class NpcClickAttack : public NetComponent {
 public:
  float critMultiplier = 2;           // of the damage that a critical volley does
  double lastCombatTime = -INFINITY;  // on the server's clock
  void ClearAllTargets() {}
};
