/*
 * Places the towers of a guild island at the points its scene gives. On start a complete spawner
 * registers with GuildIslandSystem, which decides which slots get a tower and at which level, and
 * gets every spawned tower reported back. Spawning happens on the server only. The file also
 * answers whether a position is near an island, and can load the tower templates ahead of need.
 */
#include "guilds/guild_island_spawner.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "net/net_server.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"

static const Registered<GuildIslandSpawner> registered;

void GuildIslandSpawner::Fields(FieldVisitor& field) {
  field("islandId", islandId);
  field("mapId", mapId);
  field("towerPrefab", towerPrefab);
  field("towerPrefabLevel2", towerPrefabLevel2);
  field("towerPrefabLevel3", towerPrefabLevel3);
  field("towerSpawnPoints", towerSpawnPoints);
}

void GuildIslandSpawner::OnStart() {
  const auto complain = [this](const char* what) {
    LogError("[GuildIslandSpawner:", islandId, "] ", what);
  };
  if (islandId.empty())
    return LogError("[GuildIslandSpawner] '", GetObject().name, "' ka islandId bosh!");
  // Level 1 falls back on the other two templates, so none here means that not one of the three
  // can be found.
  if (!GetTowerPrefabForLevel(1)) return complain("nuk ka asnje template kulle!");
  if (towerSpawnPoints.empty()) return complain("towerSpawnPoints jane bosh!");
  if (auto* islands = GuildIslandSystem::Instance())
    islands->RegisterIslandSpawner(*this);
  else
    complain(
        "GuildIslandSystem.Instance == null. Vendos nje objekt me GuildIslandSystem ne skene.");
}

// Measures in the plane, to the island's own position and to each tower point; the nearest of them
// decides. Inactive spawners don't count.
bool GuildIslandSpawner::IsNearGuildIsland(const std::string& mapId, Vec3 position, float radius) {
  if (radius <= 0 || IsBlank(mapId)) return false;
  const auto isNear = [&](Vec2 place) { return Distance(place, position.XY()) <= radius; };
  bool isNearAny = false;
  World::Current().ForEach<GuildIslandSpawner>([&](const GuildIslandSpawner& island) {
    // ForEach can't be stopped early, so once one island is near the rest are skipped here.
    if (isNearAny || !EqualsIgnoreCase(island.MapId(), mapId)) return;
    isNearAny = isNear(island.GetObject().Position().XY()) ||
                std::ranges::any_of(island.towerSpawnPoints, isNear);
  });
  return isNearAny;
}

void GuildIslandSpawner::RegisterAllTowerPrefabsEarly() {
  World::Current().ForEach<GuildIslandSpawner>(
      [](const GuildIslandSpawner& island) {
        // The results are dropped on purpose: asking reads a template's file, and the world keeps
        // it for later.
        for (uint8_t level : {1, 2, 3}) island.GetTowerPrefabForLevel(level);
      },
      true);
}

// The wanted level's template comes first, the others serve as a fallback: level 2 tries 2, 1, 3
// and level 3 tries 3, 2, 1. Null if none of them exists.
Object* GuildIslandSpawner::GetTowerPrefabForLevel(uint8_t level) const {
  const std::string &one = towerPrefab, &two = towerPrefabLevel2, &three = towerPrefabLevel3;
  const std::string* order[] = {&one, &two, &three};
  if (level == 2) std::swap(order[0], order[1]);
  if (level >= 3) std::swap(order[0], order[2]);
  for (const std::string* name : order)
    if (Object* original = name->empty() ? nullptr : GetWorld().Template(*name)) return original;
  return nullptr;
}

void GuildIslandSpawner::SpawnTowersServer() {
  // The server is asked first, so a call on a client doesn't use up the one time this may run.
  if (!ServerOnly() || std::exchange(spawnedOnce, true)) return;
  const auto* islands = GuildIslandSystem::Instance();
  // Points beyond the last slot stay unused: with MaxTowerSlots at 5, seven points make five
  // towers.
  const size_t slots = std::min<size_t>(towerSpawnPoints.size(), GuildIslandSystem::MaxTowerSlots);
  for (uint8_t slot = 0; slot < slots; ++slot)
    if (!islands || islands->ShouldSpawnSlotOnInit(islandId, slot)) SpawnTowerForSlotServer(slot);
}

GuildIslandTower* GuildIslandSpawner::SpawnTowerForSlotServer(uint8_t slot) {
  if (!ServerOnly() || slot >= GuildIslandSystem::MaxTowerSlots || slot >= towerSpawnPoints.size())
    return nullptr;
  auto* islands = GuildIslandSystem::Instance();
  const Object* original =
      GetTowerPrefabForLevel(islands ? islands->GetTowerLevelForSpawn(islandId, slot) : 1);
  if (!original) {
    LogError("[GuildIslandSpawner:", islandId, "] nuk ka template per kullen ne slotin ", slot);
    return nullptr;
  }
  Object& object = GetWorld().Instantiate(*original, Vec3(towerSpawnPoints[slot]));
  object.name = Concat("Tower_", islandId, '_', slot);
  auto& tower = object.GetOrAdd<GuildIslandTower>();
  tower.islandId = islandId;
  // The tower starts without an owner, as guild 0 with an empty tag.
  tower.ServerSetOwnership(0, "", slot);
  // A template that can wander would otherwise leave its place.
  if (auto* wanderer = object.Get<NpcAutoWander_UseShipRouteMove>()) wanderer->SetEnabled(false);
  // The template must have an NpcShip. Its values are set before Spawn hands the object to the
  // network, and the system hears of the tower only after that.
  auto& ship = *object.Get<NpcShip>();
  ship.isGuildIslandTower = true;
  ship.mapId = MapId();
  NetServer::Current().Spawn(object);
  if (islands) islands->RegisterTowerServer(islandId, slot, tower);
  return &tower;
}
