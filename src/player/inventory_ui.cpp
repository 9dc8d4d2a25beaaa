/*
 * Orders about cannons go straight to PlayerInventory, while those about ships pass a cooldown and
 * a check of ownership and then wait for the ship to rest. Accepted changes mostly end in
 * ConfirmChange, which marks the player for saving and lets the owner's client show the cannons as
 * busy.
 */
#include "player/inventory_ui.h"

#include <algorithm>

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "player/come_to_rest.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

static const Registered<InventoryUI> registered;

static constexpr double pauseBetweenChanges = 1.5;

void InventoryUI::MoveToStorage(std::string itemId, int quantity) {
  auto* inventory = Get<PlayerInventory>();
  if (inventory && inventory->MoveToStorage(itemId, quantity)) ConfirmChange();
}

void InventoryUI::MoveToActive(std::string itemId, int quantity) {
  auto* inventory = Get<PlayerInventory>();
  if (inventory && inventory->MoveToActive(itemId, quantity)) ConfirmChange();
}

void InventoryUI::DeleteOldCannon(std::string itemId) {
  auto* inventory = Get<PlayerInventory>();
  // Only ids that are not cannons may be deleted this way, so an order can't destroy cannons that
  // still count.
  if (!inventory || PlayerInventory::IsValidCannon(itemId)) return;
  inventory->RemoveAllFromStorage(itemId);
  MarkDirty(GetObject());
}

void InventoryUI::EquipAll() {
  auto* inventory = Get<PlayerInventory>();
  if (inventory && inventory->MoveAllToActive()) ConfirmChange();
}

void InventoryUI::EjectAll() {
  auto* inventory = Get<PlayerInventory>();
  if (!inventory) return;
  inventory->MoveAllToStorage();
  ConfirmChange();
}

void InventoryUI::ChangeElite(Cooldown& cooldown, Change change, int level) {
  // The pause begins before ownership is checked, so a refused order uses it up too. Equipping,
  // wearing and selecting each have their own.
  if (!cooldown.TryBegin(pauseBetweenChanges)) return;
  const auto* elite = Get<PlayerElite>();
  // Level 0 needs no ownership. The check of the component also covers Equip and Wear, which use
  // it without looking.
  if (elite && (level == 0 || elite->OwnsElite(level))) Start(ChangeAtRest(change, level));
}

Routine InventoryUI::ChangeAtRest(Change change, int level) {
  co_await ComeToRest(*Get<ShipRouteMove>());
  (this->*change)(level);
}

void InventoryUI::Equip(int level) {
  const EliteDef* def = EliteDef::Get(level);
  // Level 0 passes without a definition and brings back the starter ship's stats.
  if (level != 0 && (!def || def->IsDesignOnly())) return;
  Get<PlayerElite>()->SetEquippedElite(level);
  if (auto* health = Get<PlayerHealth>()) health->hp = std::max(+health->hp, 1);
  ConfirmChange();
}

void InventoryUI::Wear(int level) {
  Get<PlayerElite>()->SetWornElite(level);
  ConfirmChange();
}

void InventoryUI::Select(int level) {
  const EliteDef* def = EliteDef::Get(level);
  if (!def) return;
  // A design has no stats to sail with, so selecting it changes the look alone; another ship gives
  // both.
  if (!def->IsDesignOnly()) Equip(level);
  Wear(level);
}

void InventoryUI::ToggleInventory() {
  showInventory = !showInventory;
  auto* inventory = Get<PlayerInventory>();
  // Asked for on opening only, so that the counts are fresh when they are looked at.
  if (showInventory && inventory) inventory->RequestConsumableResync();
}

void InventoryUI::ConfirmChange() const {
  MarkDirty(GetObject());
  TargetShowEquipmentChangeCharge();
}

void InventoryUI::ShowEquipmentChangeCharge() {
  if (auto* cannons = Get<NpcClickAttack>()) cannons->StartEquipmentChangeCharge(0.8f);
}
