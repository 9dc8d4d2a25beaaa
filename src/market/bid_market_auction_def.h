#pragma once
#include <span>
#include <string>
#include <string_view>

#include "persistence/goods.h"

struct Item;

// What is auctioned, in the order in which players see it.
struct BidMarketAuctionDef {
  std::string itemId;  // of the auction
  std::string displayName;
  std::string rewardType, rewardKey;  // an item's kind and id, or "elite" and the ship's level
  int rewardQuantity;
  std::string rewardName;  // within a sentence

  static std::span<const BidMarketAuctionDef> All();
  static const BidMarketAuctionDef* Find(std::string_view itemId);  // or none

  Goods Prize() const;
  const Item* PrizeItem() const;  // or none
};
