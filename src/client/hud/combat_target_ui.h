#pragma once
#include "engine/component.h"

class NetIdentity;

// Shows whom the own ship fights or mends, and who does that to it.
class CombatTargetUI : public Component {
 public:
  void OnBeingAttackedByPlayer(NetIdentity&) {}
  void OnBeingRepairedByPlayer(NetIdentity&) {}
};
