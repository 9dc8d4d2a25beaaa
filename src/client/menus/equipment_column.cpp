/*
 * Tells the general item column which list of the inventory it shows and where its orders go. Two
 * flags from the scene, isSail and isStorage, choose among four lists.
 */
#include "client/menus/equipment_column.h"

#include "client/menus/ship_menu_ui.h"
#include "engine/fields.h"
#include "player/player_inventory.h"

static const Registered<EquipmentColumn> registered;

void EquipmentColumn::Fields(FieldVisitor& field) {
  // The base reads its own fields here; without this call they would not be visited.
  ItemColumn::Fields(field);
  field("isSail", isSail);
}

const ItemList& EquipmentColumn::Items(const PlayerInventory& bag) {
  return isSail ? (isStorage ? bag.storageSails : bag.equippedSails).Items()
                : (isStorage ? bag.storageItems : bag.activeItems).Items();
}

int EquipmentColumn::Room(const PlayerInventory& bag) const {
  // The limit for sails is fixed, while that for cannons comes from the player's inventory.
  return isSail ? PlayerInventory::MaxActiveSails : bag.GetMaxActiveCannons();
}

void EquipmentColumn::AskToMove(Object& ship, const std::string& itemId) {
  ship.Get<ShipMenuUI>()->CmdTryOpenMovePopup(itemId, isStorage, isSail);
}

void EquipmentColumn::MoveAll(Object& ship) { ship.Get<ShipMenuUI>()->MoveAll(isStorage, isSail); }
