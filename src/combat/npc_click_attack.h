#pragma once
#include <cmath>

#include "net/net_component.h"

// The player's cannons.
class NpcClickAttack : public NetComponent {
 public:
  void ClearAllTargets() {}
  double lastCombatTime = -INFINITY;  // on the server's clock
};
