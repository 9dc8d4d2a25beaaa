#pragma once
#include "engine/component.h"

class NetIdentity;
class NpcShip;

// Shows whom the own ship fights or mends, and who does that to it.
class CombatTargetUI : public Component {
 public:
  void OnAttackingPlayer(NetIdentity&) {}
  void OnRepairingPlayer(NetIdentity&) {}
  void OnBeingAttackedBy(NpcShip&) {}
  void OnBeingAttackedByPlayer(NetIdentity&) {}
  void OnBeingRepairedByPlayer(NetIdentity&) {}
};
