/*
 * Defines the data exchanged about guild islands: requests that name an island and often a tower
 * slot, a snapshot that nests towers in islands, and smaller notices about owners and attacks. The
 * structs only carry values and enforce no range for slots or levels.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The islands that guilds hold, and their towers. Slots count from 0; times are Unix seconds.

struct GuildIslandSubscribeMessage {
  bool subscribe = false;
};
struct GuildIslandSetNotifyMessage {
  bool notifyOnAttack = false;
};
struct GuildIslandRepairMessage {
  std::optional<std::string> islandId;
  uint8_t slot = 0;
};
struct GuildIslandRepairAllMessage {
  std::optional<std::string> islandId;
};
struct GuildIslandUpgradeMessage {
  std::optional<std::string> islandId;
  uint8_t slot = 0, targetLevel = 0;
};
struct GuildIslandBuildTowerMessage {
  std::optional<std::string> islandId;
  uint8_t slot = 0;
};
struct GuildIslandRequestOwnershipMessage {};

struct GuildIslandTowerEntry {
  uint8_t slot = 0, level = 0;  // level 0: no tower stands there
  int hp = 0, maxHp = 0;
  int64_t lastDamageUnix = 0;
  bool destroyed = false;
  // Moments are int64_t while durations such as reloadSeconds are float, which is exact for whole
  // numbers only up to 16,777,216, too few for Unix seconds.
  int64_t rebuildAvailableUnix = 0;
  int minDamage = 0, maxDamage = 0;
  float reloadSeconds = 0;
  bool alive = false, repairing = false, upgrading = false;
  uint8_t upgradeTargetLevel = 0;
  int64_t upgradeFinishUnix = 0;
};
struct GuildIslandEntry {
  std::optional<std::string> islandId;
  std::optional<std::string> ownerTag;  // empty: nobody's
  int64_t capturedAtUnix = 0;
  std::optional<std::vector<GuildIslandTowerEntry>> towers;
};
struct GuildIslandSnapshotMessage {
  std::optional<std::vector<GuildIslandEntry>> islands;
  // Prices and delays travel with the islands, so a reader of the snapshot needs no constants of
  // its own for them.
  int64_t repairCostPerTowerGold = 0, rebuildDelayAfterKillSeconds = 0;
  int64_t buildExtraTowerGoldCost = 0, level2UpgradePearlsCost = 0, level3UpgradePearlsCost = 0;
  float level2UpgradeSeconds = 0, level3UpgradeSeconds = 0;
};

struct GuildIslandActionResultMessage {
  bool success = false;
  std::optional<std::string> message;
};
struct GuildIslandCapturedMessage {
  std::optional<std::string> islandId, newOwnerTag;
};

// The id and owner of a GuildIslandEntry without its towers.
struct GuildIslandOwnershipEntry {
  std::optional<std::string> islandId;
  std::optional<std::string> ownerTag;  // empty: nobody's
};
struct GuildIslandOwnershipMapMessage {
  std::optional<std::vector<GuildIslandOwnershipEntry>> entries;
};

struct GuildIslandAttackToastMessage {
  std::optional<std::string> islandId;
};
