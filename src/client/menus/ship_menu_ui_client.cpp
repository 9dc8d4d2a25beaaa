#include <algorithm>

#include "client/kit/dialog.h"
#include "client/menus/ship_menu_ui.h"
#include "combat/npc_click_attack.h"
#include "engine/text.h"
#include "market/item.h"
#include "player/player_inventory.h"

void ShipMenuUI::MoveAll(bool fromStorage, bool isSail) {
  if (!changing.TryBegin(pauseBetweenChanges)) return;
  if (isSail)
    (fromStorage ? CmdEquipAllSails : CmdEjectAllSails)();
  else
    (fromStorage ? CmdEquipAllCannons : CmdEjectAllCannons)();
}

int ShipMenuUI::CountMovable(const std::string& itemId, bool fromStorage, bool isSail) const {
  const auto& inventory = *Get<PlayerInventory>();
  if (!fromStorage)
    return CountOf((isSail ? inventory.equippedSails : inventory.activeItems).Items(), itemId);
  const int room = isSail ? PlayerInventory::MaxActiveSails - inventory.GetEquippedSailCount()
                          : inventory.GetMaxActiveCannons() - inventory.GetActiveCount();
  const auto& stored = isSail ? inventory.storageSails : inventory.storageItems;
  return std::min(CountOf(stored.Items(), itemId), room);
}

void ShipMenuUI::OpenMovePopup(std::string itemId, bool fromStorage, bool isSail) {
  const int most = CountMovable(itemId, fromStorage, isSail);
  if (most <= 0) return;
  const MoveCommand& move = isSail
                                ? (fromStorage ? CmdMoveSailToEquipped : CmdMoveSailToStorage)
                                : (fromStorage ? CmdMoveCannonsToActive : CmdMoveCannonsToStorage);
  Dialog::Shared().AskAmount(
      *this,
      Concat(Item::Find(itemId)->displayName, '\n',
             fromStorage ? "How many shall go aboard?" : "How many shall go into storage?"),
      most, [this, &move, itemId](int quantity) {
        if (!changing.TryBegin(pauseBetweenChanges)) return Dialog::Shared().Open();
        if (quantity > 0) move(itemId, quantity);
      });
}

void ShipMenuUI::ShowEquipmentChangeCharge() {
  if (auto* cannons = Get<NpcClickAttack>()) cannons->StartEquipmentChangeCharge();
}

void ShipMenuUI::ShowEquipmentCombatLock() {
  Dialog::Shared().Tell(*this, "You cant change cannons or sails while in combat.");
}

void ShipMenuUI::ShowMixedCannonTypesError() {
  Dialog::Shared().Tell(
      *this, "You can't have repair cannons and damage cannons active at the same time.");
}
