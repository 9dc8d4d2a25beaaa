/*
 * Holds the fixed table of auctions, finds one by its id, and translates its reward into the goods
 * a winner gets or the item that describes it.
 */
#include "market/bid_market_auction_def.h"

#include <algorithm>

#include "engine/numbers.h"
#include "market/item.h"
#include "market/reward.h"

std::span<const BidMarketAuctionDef> BidMarketAuctionDef::All() {
  // Static, so pointers from Find and spans from All stay valid while the program runs.
  static const BidMarketAuctionDef all[] = {
      {"bid_explosive", "Explosive Ammunition", "ammo", "ammo_explosive", 5000,
       "explosive ammunition"},
      {"bid_flares", "Flares Ammunition", "ammo", "ammo_flares", 5000, "flares ammunition"},
      {"bid_repair", "Repair Ammunition Lv1", "ammo", "ammo_repair_l1", 5000, "repair ammunition"},
      {"bid_rocket", "Rocket", "rocket", "rocket_basic", 5, "rockets"},
      {"bid_elmos", "Elmo's Fire", "rocket", "rocket_elmo", 5, "Elmo's Fire rockets"},
      {"bid_harpoon", "Steel Harpoon", "harpoon", "harpoon_steel", 50, "steel harpoons"},
      {"bid_elite1", "Elite 1", "elite", "1", 1, "Elite 1"},
  };
  return all;
}

const BidMarketAuctionDef* BidMarketAuctionDef::Find(std::string_view itemId) {
  const auto all = All();
  const auto found = std::ranges::find(all, itemId, &BidMarketAuctionDef::itemId);
  return found == all.end() ? nullptr : &*found;
}

Goods BidMarketAuctionDef::Prize() const {
  // The key is the ship's level here: "1" gives the elite of level 1, and the quantity plays no
  // part. A key that is no number throws.
  if (rewardType == "elite") return {.elites = {ParseNumber<int>(rewardKey).value()}};
  return RewardGoods(rewardType, rewardKey, rewardQuantity).value();
}

const Item* BidMarketAuctionDef::PrizeItem() const {
  // Elites are listed as items under a prefixed id: key "1" looks for "elite_1".
  return Item::Find(rewardType == "elite" ? "elite_" + rewardKey : rewardKey);
}
