/*
 * Answers what kind an id is by looking it up among the items; the public tests differ only in the
 * kind they ask for.
 */
#include "player/item_kinds.h"

#include "market/item.h"

static bool Is(ItemKind kind, std::string_view itemId) {
  const Item* item = Item::Find(itemId);
  // An unknown id fits no kind. LoadCannons relies on this to drop cannons that no longer exist.
  return item && item->kind == kind;
}

bool ItemKinds::IsValidCannon(std::string_view itemId) { return Is(ItemKind::Cannon, itemId); }
bool ItemKinds::IsValidSail(std::string_view itemId) { return Is(ItemKind::Sail, itemId); }
bool ItemKinds::IsValidCrewEquip(std::string_view itemId) { return Is(ItemKind::Crew, itemId); }
bool ItemKinds::IsValidBooster(std::string_view itemId) { return Is(ItemKind::Booster, itemId); }
bool ItemKinds::IsValidEquipment(std::string_view itemId) {
  return Is(ItemKind::Equipment, itemId);
}
bool ItemKinds::IsValidHarpoon(std::string_view itemId) { return Is(ItemKind::Harpoon, itemId); }
bool ItemKinds::IsValidRocket(std::string_view itemId) { return Is(ItemKind::Rocket, itemId); }
