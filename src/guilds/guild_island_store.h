#pragma once
#include <cstdint>
#include <string>
#include <vector>

class DatabaseConnection;

// The guild islands in the database: whose they are, and how their towers stand. All of it waits.

struct GuildIslandRow {
  std::string islandId;
  int ownerGuildId = 0;  // 0: nobody's
  std::string ownerTag;  // is read, never written; empty if the guild is gone
  int64_t capturedAtUnix = 0;
};

// What lasts of a place for a tower.
struct StoredTower {
  uint8_t level = 0;  // 1 to 3; 0: no tower stands there
  int hp = 0, maxHp = 0;
  int64_t lastDamageUnix = 0;
  bool isRepairing = false;
  int64_t repairStartedUnix = 0;
  bool isUpgrading = false;  // or being built or rebuilt
  uint8_t upgradeTargetLevel = 0;
  int64_t upgradeFinishUnix = 0;

  void StopRepair() { isRepairing = false, repairStartedUnix = 0; }
};
struct GuildIslandTowerStateRow {
  std::string islandId;
  uint8_t slot = 0;
  StoredTower tower;
};

struct StoredGuildIslands {
  std::vector<GuildIslandRow> islands;
  std::vector<GuildIslandTowerStateRow> towers;
};
StoredGuildIslands LoadAllGuildIslands(DatabaseConnection& db);
void SaveGuildIslands(DatabaseConnection& db, const StoredGuildIslands& stored);  // or nothing
void SaveGuildIslandTowerStates(DatabaseConnection& db,
                                const std::vector<GuildIslandTowerStateRow>& towers);

// Empty when there is no such guild.
std::string LoadGuildTagById(DatabaseConnection& db, int guildId);
std::string LoadGuildNameById(DatabaseConnection& db, int guildId);
