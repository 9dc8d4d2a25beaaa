#pragma once
#include <string>
#include <string_view>

#include "net/net_call.h"

// Switches gunpowder and armour on and off, and takes the ticket to the event map.
class EquipmentAbilityUI : public NetComponent {
 public:
  static constexpr std::string_view ticketId = "equip_tropical_ticket";

  void ToggleEquipmentFromHotbar(const std::string& equipId);  // on the owner's client

 private:
  void Toggle(std::string equipId);
  void UseTicket(Connection& player);

  Command<std::string> CmdToggleEquipment{this, &EquipmentAbilityUI::Toggle};
  Command<> CmdUseTropicalTicket{this, &EquipmentAbilityUI::UseTicket};
};
