#pragma once
#include <string>

#include "net/net_component.h"

// Who is aboard to fight for the ship, and who waits in storage.
class CrewMenuUI : public NetComponent {
 public:
  void CmdMovePiratesToEquipped(const std::string& /*pirateId*/, int /*count*/) {}
  void CmdMovePiratesToStorage(const std::string& /*pirateId*/, int /*count*/) {}
  void CmdEquipAllPirates() {}
  void CmdEjectAllPirates() {}
};
