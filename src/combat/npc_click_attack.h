#pragma once
#include "net/net_component.h"

// The player's cannons.
class NpcClickAttack : public NetComponent {
 public:
  void ClearAllTargets() {}
};
