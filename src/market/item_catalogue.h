#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "market/harpoon_type_def.h"
#include "market/rocket_type_def.h"

// The wares of the market. A price of 0 asks nothing in that currency; an empty icon path means
// that the ware has no picture of its own.

struct MarketItemDef {  // a cannon; what a shot damages depends on the ammunition
  std::string itemId, displayName;
  int goldCost = 0, pearlsCost = 0;
  int damage = 1;
  float range = 5, critChance = 0, reloadTime = 3, hitProbability = 100;  // percents and seconds
  std::string iconSpritePath = {};
};

struct AmmoTypeDef {  // ammunition by the hundred, or a stone for one of the ship's abilities
  std::string ammoId, displayName;
  int damage;  // of one round
  int goldCost, pearlsCost;
  std::string iconSpritePath;

  static const AmmoTypeDef* Find(std::string_view ammoId);  // none for an unknown one
  static int GetDamage(std::string_view ammoId);            // 0 for an unknown one
};

struct SailItemDef {
  std::string sailId, displayName;
  int goldCost, pearlsCost;
  float speedBonusPercent;
  std::string iconSpritePath;
};

struct PirateItemDef {
  std::string pirateId, displayName;
  int goldCost, pearlsCost;
  int power;
  std::string iconSpritePath;
};

struct CrewEquipItemDef {
  std::string crewId, displayName;
  int goldCost, pearlsCost;
  int boardingProtection, boardingBonus;  // of one piece
  std::string iconSpritePath;
};

struct BoosterItemDef {
  std::string boosterId, displayName;
  int goldCost, pearlsCost;
  float damagePercent;
  std::string iconSpritePath;
};

struct EquipmentItemDef {
  std::string equipId, displayName;
  int goldCost, pearlsCost;
  std::string description, iconSpritePath;
};

// All that is for sale besides elite ships, and with it every item that there is.
struct ItemCatalogue {
  static const std::vector<MarketItemDef> marketItems;
  static const std::vector<AmmoTypeDef> ammoMarketItems;
  static const std::vector<SailItemDef> sailMarketItems;
  static const std::vector<PirateItemDef> pirateMarketItems;
  static const std::vector<CrewEquipItemDef> crewMarketItems;
  static const std::vector<BoosterItemDef> boosterMarketItems;
  static const std::vector<EquipmentItemDef> equipmentMarketItems;
  static const std::vector<HarpoonTypeDef> harpoonMarketItems;
  static const std::vector<RocketTypeDef> rocketMarketItems;

  // Of a cannon. Any other id has no name, damage 0, range 0, no critical hits, a reload time of 3
  // and always hits.
  static std::string GetDisplayName(std::string_view itemId);
  static int GetDamage(std::string_view itemId);
  static float GetRange(std::string_view itemId);
  static float GetCritChance(std::string_view itemId);
  static float GetReloadTime(std::string_view itemId);
  static float GetHitProbability(std::string_view itemId);
};

// The ware of a list with that id, or none:  FindWare(sails, &SailItemDef::sailId, "sail_small")
template <class Ware>
const Ware* FindWare(const std::vector<Ware>& wares, std::string Ware::*id,
                     std::string_view wanted) {
  for (const Ware& ware : wares)
    if (ware.*id == wanted) return &ware;
  return nullptr;
}
