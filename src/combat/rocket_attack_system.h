#pragma once
#include <string>

#include "engine/draw/sprite.h"
#include "net/net_component.h"

// Fires rockets and Elmo's Fire at the target of the own cannons.
class RocketAttackSystem : public NetComponent {
 public:
  static RocketAttackSystem* LocalInstance() { return nullptr; }  // the own ship's

  void CmdFireRocketAtNpc(NetIdentity& /*ship*/) {}
  void CmdFireRocketAtPlayer(NetIdentity& /*target*/) {}
  void CmdFireElmoAtNpc(NetIdentity& /*ship*/) {}
  void CmdFireElmoAtPlayer(NetIdentity& /*target*/) {}

  // Their two rows among the specials.
  void CreateRocketRow(Object& /*parent*/, float /*y*/, float /*panelWidth*/, float /*rowHeight*/) {
  }
  void CreateElmoRow(Object& /*parent*/, float /*y*/, float /*panelWidth*/, float /*rowHeight*/) {}
  void UpdateRocketPopupStatus() {}

  // On the hotbar, as the speed stone.
  Sprite GetIconForRocket(std::string_view /*rocketId*/) const { return {}; }
  void ActivateRocketFromHotbar(const std::string& /*rocketId*/) {}
  void MoveUIToHotbarSlot(Object& /*slot*/, const std::string& /*rocketId*/) {}
  void MoveUIBackToKutibosh(const std::string& /*rocketId*/) {}
  static bool IsDragging() { return false; }
  static std::string GetDraggingItemId() { return {}; }
};
