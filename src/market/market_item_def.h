#pragma once
#include <string>

// One ware of the market, as far as the table of cannons repeats it.
struct MarketItemDef {
  std::string itemId, displayName;
  int goldCost = 0, pearlsCost = 0;
  int damage = 1;
  float range = 5, critChance = 0, reloadTime = 3, hitProbability = 100;
};
