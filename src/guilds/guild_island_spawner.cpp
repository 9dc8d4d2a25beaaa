#include "guilds/guild_island_spawner.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"

static const Registered<GuildIslandSpawner> registered;

void GuildIslandSpawner::Fields(FieldVisitor& field) {
  field("islandId", islandId);
  field("mapId", mapId);
  field("towerPrefab", towerPrefab);
  field("towerSpawnPoints", towerSpawnPoints);
}

bool GuildIslandSpawner::IsNearGuildIsland(const std::string& mapId, Vec3 position, float radius) {
  if (radius <= 0 || IsBlank(mapId)) return false;
  const auto isNear = [&](Vec2 place) { return Distance(place, position.XY()) <= radius; };
  bool isNearAny = false;
  World::Current().ForEach<GuildIslandSpawner>([&](const GuildIslandSpawner& island) {
    if (isNearAny ||
        !EqualsIgnoreCase(island.mapId.empty() ? island.islandId : island.mapId, mapId))
      return;
    isNearAny = isNear(island.GetObject().Position().XY()) ||
                std::ranges::any_of(island.towerSpawnPoints, isNear);
  });
  return isNearAny;
}
