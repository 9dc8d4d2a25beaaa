/*
 * Tells the hotbar and the combat bar what an item does and how it stands, and starts its use.
 * Nothing is stored here: Of reads the ship's components at each call, and Begin passes the item
 * to the component in charge. Both look for the speed stone and the seer's vision before the
 * item's kind, so these two reach their own abilities whatever kind they are. A new special item
 * needs its place in both.
 */
#include "client/hud/item_use.h"

#include "client/hud/ammo_hotbar.h"
#include "client/hud/ammo_selection_ui.h"
#include "client/hud/equipment_ability_ui.h"
#include "client/hud/harpoon_selection_ui.h"
#include "combat/npc_click_attack.h"
#include "combat/rocket_attack_system.h"
#include "combat/seers_vision_ability.h"
#include "combat/speed_boost_ability.h"
#include "engine/object.h"
#include "engine/text.h"
#include "market/item.h"
#include "market/item_catalogue.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

// Its hotbar comes when all that the player has is there.
static const NetIdentity* ReadyShip() {
  // Of and Begin use the ship's components without a null check and rely on this test for it.
  const NetIdentity* ship = LocalPlayer();
  return ship && ship->Get<AmmoHotbar>() ? ship : nullptr;
}

Tip ItemUse::Explain(const Item& item) {
  static constexpr struct {
    std::string_view itemId;
    const char *name, *effect;
  } texts[] = {
      {"speed_stone", "Speed Stone", "+40% speed"},
      {"seer_vision", "Seer's Vision", "Show ranges (3 min)"},
      {"rocket_basic", "Rocket", "5,000-5,100 dmg | 8s cd"},
      {"rocket_elmo", "Elmo's Fire", "-30% slow | 5 range"},
      {"equip_armor", "Agwe's Armor", "-10% DMG Received"},
      {"equip_tropical_ticket", "Tropical Map Ticket", "Click to enter (10s)"},
  };
  // An id in the table gets its text from there, before harpoons and ammunition are looked up.
  for (auto& [itemId, name, effect] : texts)
    if (item.id == itemId) return {name, effect, {}};
  if (const auto* harpoon = HarpoonTypeDef::Find(item.id))
    return {item.displayName, Concat("Damage: ", harpoon->damage), {}};
  const auto* ammo = AmmoTypeDef::Find(item.id);
  // Repair ammunition is left out, so it shows the item's own effect and not a damage.
  if (ammo && ammo->ammoId != NpcClickAttack::RepairAmmoId)
    return {item.displayName + " ammunition", Concat("Damage: ", ammo->damage), {}};
  return {item.displayName, item.Effect(), {}};
}

ItemUse ItemUse::Of(std::string_view itemId) {
  const NetIdentity* ship = ReadyShip();
  const Item* item = ship ? Item::Find(itemId) : nullptr;
  // The empty result has a count of 0 and a longestWait of 1, so ItemFace can divide by it.
  if (!item) return {};
  const auto& bag = *ship->Get<PlayerInventory>();
  if (SpeedBoostAbility::IsSpeedStone(itemId)) {
    const auto& stone = *ship->Get<SpeedBoostAbility>();
    return {.count = bag.GetAmmoCount(itemId),
            .timeLeft = stone.GetBoostTimeRemaining(),
            .wait = stone.GetCooldownRemaining(),
            .longestWait = stone.cooldownDuration};
  }
  if (SeersVisionAbility::IsSeerVision(itemId)) {
    // The vision's time at work is also its wait. With 45 seconds left both are 45; the popup
    // tests timeLeft first and shows it in green, while the face draws the wait as its clock.
    const float timeLeft = ship->Get<SeersVisionAbility>()->GetTimeRemaining();
    return {.count = bag.GetAmmoCount(itemId),
            .timeLeft = timeLeft,
            .wait = timeLeft,
            .longestWait = SeersVisionAbility::visionDuration};
  }
  switch (item->kind) {
    // Ammunition and harpoons leave the wait at 0, so their clock stays empty.
    case ItemKind::Ammo:
      return {.meaning = Choice,
              .count = bag.GetAmmoCount(itemId),
              .isOn = ship->Get<AmmoSelectionUI>()->Chosen() == itemId};
    case ItemKind::Harpoon:
      return {.meaning = Choice,
              .count = bag.GetHarpoonCount(itemId),
              .isOn = ship->Get<HarpoonSelectionUI>()->Chosen() == itemId};
    // A rocket has no time at work, so the popup shows its cooldown in red until it is ready.
    case ItemKind::Rocket:
      return {.count = bag.GetRocketCount(itemId),
              .wait = ship->Get<RocketAttackSystem>()->CooldownRemaining(itemId),
              .longestWait = RocketTypeDef::GetCooldown(itemId)};
    case ItemKind::Equipment:
      // The ticket is the one piece of equipment that counts as an order, so a click on its row
      // closes the popup if the player has one. It still fills isOn, which marks its row.
      return {.meaning = itemId == EquipmentAbilityUI::ticketId ? Order : Switch,
              .count = bag.GetEquipmentCount(itemId),
              .isOn = bag.IsEquipmentActive(itemId)};
    // Other kinds count as nothing: the face is dim and the popup leaves them out.
    default:
      return {};
  }
}

void ItemUse::Begin(const std::string& itemId) {
  const NetIdentity* ship = ReadyShip();
  const Item* item = ship ? Item::Find(itemId) : nullptr;
  // Without a ship or a known item nothing happens, so callers needn't test first.
  if (!item) return;
  if (SpeedBoostAbility::IsSpeedStone(itemId))
    ship->Get<SpeedBoostAbility>()->TryActivateBoost();
  else if (SeersVisionAbility::IsSeerVision(itemId))
    ship->Get<SeersVisionAbility>()->TryActivateVision();
  else if (item->kind == ItemKind::Ammo)
    ship->Get<AmmoSelectionUI>()->Choose(itemId);
  else if (item->kind == ItemKind::Harpoon)
    ship->Get<HarpoonSelectionUI>()->Choose(itemId);
  else if (item->kind == ItemKind::Rocket)
    ship->Get<RocketAttackSystem>()->ActivateRocketFromHotbar(itemId);
  else if (item->kind == ItemKind::Equipment)
    ship->Get<EquipmentAbilityUI>()->ToggleEquipmentFromHotbar(itemId);
}
