#include "guilds/guild_island_spawner.h"

#include "engine/fields.h"

static const Registered<GuildIslandSpawner> registered;

void GuildIslandSpawner::Fields(FieldVisitor& field) {
  field("islandId", islandId);
  field("mapId", mapId);
  field("towerPrefab", towerPrefab);
  field("towerSpawnPoints", towerSpawnPoints);
}
