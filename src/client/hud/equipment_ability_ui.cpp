/*
 * Sends a click on equipment from the owner's client to the server, where the inventory is
 * changed. The ticket goes a way of its own, through ServerTropicalSystem.
 */
#include "client/hud/equipment_ability_ui.h"

#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "player/player_inventory.h"
#include "world/server_tropical_system.h"

static const Registered<EquipmentAbilityUI> registered;

void EquipmentAbilityUI::ToggleEquipmentFromHotbar(const std::string& equipId) {
  if (equipId != ticketId)
    CmdToggleEquipment(equipId);
  else if (Get<PlayerInventory>()->HasEquipment(ticketId))
    CmdUseTropicalTicket();
}

void EquipmentAbilityUI::Toggle(std::string equipId) {
  auto& bag = *Get<PlayerInventory>();
  bag.SetEquipmentActive(equipId, !bag.IsEquipmentActive(equipId));
}

// It is used up on arrival: a journey that is broken off costs nothing.
void EquipmentAbilityUI::UseTicket(Connection& player) {
  auto* event = ServerTropicalSystem::Instance();
  // The server checks for the ticket itself, whatever the client found.
  if (!event || !Get<PlayerInventory>()->HasEquipment(ticketId)) return;
  // The ship may be gone by the time this runs, hence the Ref. Only a ticket really taken marks
  // the ship as changed.
  event->RequestEnter(player, [ship = Ref(GetObject())] {
    if (!ship || !ship->Get<PlayerInventory>()->ConsumeEquipment(ticketId, 1)) return;
    MarkDirty(*ship);
  });
}
