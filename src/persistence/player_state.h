#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/numbers.h"
#include "persistence/inventory_item_data.h"
#include "persistence/quest_save_data.h"

// Amounts of what a player is paid in. Sums of many payments, so they are wider than a purse.
struct PlayerSums {
  int64_t gold = 0, pearls = 0, exp = 0;

  PlayerSums operator+(const PlayerSums& other) const {
    return {gold + other.gold, pearls + other.pearls, exp + other.exp};
  }
  PlayerSums operator-(const PlayerSums& other) const {
    return {gold - other.gold, pearls - other.pearls, exp - other.exp};
  }
  bool operator==(const PlayerSums&) const = default;
};

// Deeds that the hall of fame counts. No ship holds them: they are added to the row alone.
struct PlayerRecords {
  int64_t pvpDamage = 0, pirateDamage = 0, npcKills = 0, playerKills = 0, monsterKills = 0,
          boardings = 0;
};

// All that is stored of a player. Its first values are those of a new player.
struct PlayerState {
  int32_t gold = 50'000'000, pearls = 50'000'000, exp = 0;
  int32_t hp = 15000;  // 0: sunk
  std::string mapId = "1-1";
  float posX = 0, posY = 0;
  std::vector<InventoryItemData> activeItems, storageItems, ammoItems, equippedSails, storageSails,
      crewEquipment, boosters, harpoonItems, equipmentItems, rocketItems;
  std::string selectedAmmo, selectedHarpoon;
  std::vector<int32_t> ownedElites;
  int32_t equippedElite = 0, elitePoints = 0, wornElite = 0;
  int32_t pirateCount = 0, pirateStorage = 0, pirateLevel2Count = 0, pirateLevel2Storage = 0;
  int32_t playerLevel = 1;
  std::vector<QuestSaveData> questData;
  double seerVisionRemaining = 0;  // Unix seconds at which the vision ends
  bool gunpowderActive = false, armorActive = false;
  bool bpMedalVisible = true, earlyPirateBadgeVisible = false;
  int64_t premiumUntilUnix = 0;
  bool premiumTrialGranted = false;

  bool operator==(const PlayerState&) const = default;
};

// The item lists with their names in the column `slot`.
struct InventorySlot {
  const char* name;
  std::vector<InventoryItemData> PlayerState::*items;
};
inline constexpr InventorySlot inventorySlots[] = {
    {"active", &PlayerState::activeItems},
    {"storage", &PlayerState::storageItems},
    {"ammo", &PlayerState::ammoItems},
    {"sails_equipped", &PlayerState::equippedSails},
    {"sails_storage", &PlayerState::storageSails},
    {"crew_equipped", &PlayerState::crewEquipment},
    {"boosters", &PlayerState::boosters},
    {"harpoons", &PlayerState::harpoonItems},
    {"equipment", &PlayerState::equipmentItems},
    {"rockets", &PlayerState::rocketItems},
};
