#pragma once
#include <string>

#include "net/net_component.h"

// Fires rockets and Elmo's Fire at the target of the own cannons.
class RocketAttackSystem : public NetComponent {
 public:
  void CmdFireRocketAtNpc(NetIdentity& /*ship*/) {}
  void CmdFireRocketAtPlayer(NetIdentity& /*target*/) {}
  void CmdFireElmoAtNpc(NetIdentity& /*ship*/) {}
  void CmdFireElmoAtPlayer(NetIdentity& /*target*/) {}

  // For the list of specials and the hotbar, which know how many there are.
  void ActivateRocketFromHotbar(const std::string& /*rocketId*/) {}
  float CooldownRemaining(std::string_view /*rocketId*/) const { return 0; }  // seconds
};
