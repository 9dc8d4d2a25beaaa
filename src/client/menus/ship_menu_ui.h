#pragma once
#include <string>

#include "net/net_component.h"

// The captain's cabin: who he is, what he sails, and what is mounted on it.
class ShipMenuUI : public NetComponent {
 public:
  // Orders of the equipment tab. What is refused changes nothing.
  void CmdMoveCannonsToActive(const std::string& /*itemId*/, int /*quantity*/) {}
  void CmdMoveCannonsToStorage(const std::string& /*itemId*/, int /*quantity*/) {}
  void CmdMoveSailToEquipped(const std::string& /*itemId*/, int /*quantity*/) {}
  void CmdMoveSailToStorage(const std::string& /*itemId*/, int /*quantity*/) {}
  void CmdEquipAllCannons() {}
  void CmdEjectAllCannons() {}
  void CmdEquipAllSails() {}
  void CmdEjectAllSails() {}
  // The server opens the popup that asks for a quantity, if anything can be moved now.
  void CmdTryOpenMovePopup(const std::string& /*itemId*/, bool /*fromStorage*/, bool /*isSail*/) {}
};
