/*
 * Translates a reward's type, key and quantity into Goods; keys matter only for pirates and items,
 * and item types find their list through a table of member pointers.
 */
#include "market/reward.h"

static constexpr struct {
  std::string_view type;
  ItemList PlayerState::*list;
} itemTypes[] = {
    {"cannon", &PlayerState::storageItems}, {"ammo", &PlayerState::ammoItems},
    {"sail", &PlayerState::storageSails},   {"crew", &PlayerState::crewEquipment},
    {"booster", &PlayerState::boosters},    {"harpoon", &PlayerState::harpoonItems},
    {"rocket", &PlayerState::rocketItems},  {"equipment", &PlayerState::equipmentItems},
};

std::optional<Goods> RewardGoods(std::string_view type, const std::string& key, int quantity) {
  if (type == "gold") return Goods{.gold = quantity};
  if (type == "pearls") return Goods{.pearls = quantity};
  if (type == "exp") return Goods{.exp = quantity};
  // Widened first: 30000 days make 2,592,000,000 seconds, more than an int holds.
  if (type == "premium_days") return Goods{.premiumSeconds = int64_t(quantity) * 86400};
  if (type == "pirate") {
    // Either key means level 2; any other key gives plain pirates.
    const bool isLevel2 = key == "pirate_pearls" || key == "pirate_level2";
    return isLevel2 ? Goods{.piratesLevel2 = quantity} : Goods{.pirates = quantity};
  }
  for (auto& [itemType, list] : itemTypes)
    if (type == itemType) return Goods{.items = {{list, key, quantity}}};
  return {};
}
