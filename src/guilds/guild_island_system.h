#pragma once
#include <string>

#include "engine/world.h"

class GuildIslandSpawner;
class GuildIslandTower;

// Who owns the guild islands, and how strong their towers are.
class GuildIslandSystem : public Component {
 public:
  static GuildIslandSystem* Instance() { return World::Current().FindFirst<GuildIslandSystem>(); }

  // What the islands of a player's guild are worth to him; three count at most.
  static int GetOwnedIslandBonusCountForPlayer(int /*playerId*/) { return 0; }
  static float GetMarketDiscountPercentForPlayer(int /*playerId*/) { return 0; }
  static float GetNpcDamageBonusPercentForPlayer(int /*playerId*/) { return 0; }
  static int GetOwnedIslandCountForGuildStatic(int /*guildId*/) { return 0; }  // all

  // An island's spawner asks which towers stand, and reports those that it has made.
  void RegisterIslandSpawner(GuildIslandSpawner&) {}
  bool ShouldSpawnSlotOnInit(const std::string& /*islandId*/, uint8_t /*slot*/) const {
    return false;
  }
  uint8_t GetTowerLevelForSpawn(const std::string& /*islandId*/, uint8_t /*slot*/) const {
    return 1;
  }
  void RegisterTowerServer(const std::string& /*islandId*/, uint8_t /*slot*/, GuildIslandTower&) {}

  void OnTowerDamagedServer(const std::string& /*islandId*/, uint8_t /*slot*/, GuildIslandTower&) {}
  void OnTowerKilledServer(const std::string& /*islandId*/, uint8_t /*slot*/, GuildIslandTower&) {}
  void OnTowerRepairedServer(const std::string& /*islandId*/, uint8_t /*slot*/, GuildIslandTower&) {
  }
};
