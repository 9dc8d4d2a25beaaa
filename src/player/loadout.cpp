/*
 * Moves items between use and storage so that the limit and the rule about repair cannons hold.
 * Equip goes through AddActive, which checks both, while LoadCannons sorts stored lists by kind
 * first and trims to the limit at the end.
 */
#include "player/loadout.h"

#include <algorithm>

#include "engine/log.h"
#include "engine/numbers.h"
#include "player/item_kinds.h"

bool Loadout::HasRoomFor(int quantity) const {
  // The sum is saturated, so a huge quantity can't wrap round to a negative number and seem to
  // fit.
  return AddSaturated(CountAll(active), quantity) <= limit;
}

bool Loadout::GoesWithActive(std::string_view itemId) const {
  // The first entry stands for the whole list, since its entries are of one sort. Sails always go
  // together, as none is a repair cannon.
  return active.empty() ||
         ItemKinds::IsRepairCannon(active[0].itemId) == ItemKinds::IsRepairCannon(itemId);
}

bool Loadout::AddActive(const std::string& itemId, int quantity) {
  return HasRoomFor(quantity) && GoesWithActive(itemId) && AddItems(active, itemId, quantity);
}

bool Loadout::Equip(const std::string& itemId, int quantity) {
  // Storage is counted first and emptied last, so a refusal by AddActive costs nothing.
  return CountOf(storage, itemId) >= quantity && AddActive(itemId, quantity) &&
         TakeItems(storage, itemId, quantity);
}

bool Loadout::Store(const std::string& itemId, int quantity) {
  return TakeItems(active, itemId, quantity) && AddItems(storage, itemId, quantity);
}

bool Loadout::EquipAll(const std::string& itemId) {
  // With 30 in storage, 20 active and a limit of 25, this equips 5.
  return Equip(itemId, std::min(CountOf(storage, itemId), limit - CountAll(active)));
}

bool Loadout::StoreAbove(int count) {
  if (CountAll(active) <= count) return false;
  while (CountAll(active) > count) {
    // A copy, because Store changes the list that the entry is in. With stacks of 20, 7 and 3 and
    // a count of 25, first the 3 go, then 2 of the 7.
    const auto last = active.back();
    Store(last.itemId, std::min(last.quantity, CountAll(active) - count));
  }
  return true;
}

Loadout LoadCannons(const ItemList& active, const ItemList& storage, int limit) {
  Loadout cannons{{}, {}, limit};
  for (const auto& [itemId, quantity] : active) {
    if (quantity < 1) continue;
    if (!ItemKinds::IsValidCannon(itemId)) {
      Log("PURGED old cannon from active: ", itemId, " x", quantity);
    } else if (cannons.GoesWithActive(itemId)) {
      AddItems(cannons.active, itemId, quantity);
    } else {
      AddItems(cannons.storage, itemId, quantity);
      Log("MOVED mixed active cannon to storage: ", itemId, " x", quantity);
    }
  }
  for (const auto& [itemId, quantity] : storage) {
    if (quantity < 1) continue;
    if (ItemKinds::IsValidCannon(itemId))
      AddItems(cannons.storage, itemId, quantity);
    else
      Log("PURGED old cannon from storage: ", itemId, " x", quantity);
  }
  cannons.StoreAbove(limit);
  return cannons;
}
