/*
 * Fills maps with the kinds that a subclass names. FillMaps waits for the server, then goes map by
 * map: KnownKinds drops kinds without a template, the shared frame budget spaces out the work, and
 * TrySpawn creates, sets up and spawns one object. SpawnForMap takes the same steps without the
 * budget. The objects are kept in spawned, from which OnDestroy later removes them from the world.
 */
#include "npc/map_spawner.h"

#include <algorithm>

#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/grid.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "guilds/guild_island_spawner.h"
#include "net/net_server.h"
#include "world/edge_spawn_safety.h"
#include "world/map_zone_manager.h"

static constexpr int spawnsPerFrame = 2;
static constexpr int searches = 201, searchedCells = 64;
static constexpr float edgeDistance = 2;

namespace {
struct Budget {
  uint64_t frame = 0;
  int spawns = 0;
};
const PerWorld<Budget> budget;
}  // namespace

bool MapSpawner::CanSpawnThisFrame() {
  // The first question in a new frame resets the count, so no spawner has to do it at a frame's
  // end.
  if (std::exchange(budget->frame, World::Current().frame) != World::Current().frame)
    budget->spawns = 0;
  return budget->spawns < spawnsPerFrame;
}
void MapSpawner::RegisterSpawn() { ++budget->spawns; }

// Even the smallest sea keeps a middle.
static Bounds WithoutEdges(Bounds sea) {
  // A half of 10 becomes 8; a half of 1 gives up just 0.9 and keeps 0.1; one under 0.1 stays as it
  // is.
  const auto shrink = [](float half) { return half - std::clamp(half - 0.1f, 0.f, edgeDistance); };
  sea.halfSize = {shrink(sea.halfSize.x), shrink(sea.halfSize.y), sea.halfSize.z};
  return sea;
}

Vec3 MapSpawner::GetRandomGridPosition(const BoxCollider* sea, Vec2 fallbackCenter,
                                       float fallbackRadius,
                                       const std::string& avoidGuildIslandMapId) {
  World& world = World::Current();
  const Grid* grid = world.FindFirst<Grid>();
  const Bounds openSea = sea ? WithoutEdges(sea->WorldBounds()) : Bounds();
  for (int i = 0; i < searches; ++i) {
    Vec2 place = sea ? world.random.InBox(openSea).XY()
                     : fallbackCenter + fallbackRadius * world.random.InUnitCircle();
    // Snapping to the cell's centre and the search for a free cell can both move the point, so the
    // result is tested afterwards, also against the shrunken sea.
    if (grid) place = grid->Center(grid->At(place));
    const Vec3 free = EdgeSpawnSafety::GetSafeGridPosition(grid, sea, Vec3(place), searchedCells);
    if (EdgeSpawnSafety::IsSafeSpawnPosition(grid, sea, free.XY()) &&
        (!sea || openSea.Contains(Vec3(free.XY(), openSea.center.z))) &&
        !GuildIslandSpawner::IsNearGuildIsland(avoidGuildIslandMapId, free, guildIslandDistance))
      return free;
  }
  // After 201 failed tries the middle is taken without these tests, so that callers get a place in
  // any case.
  LogWarning("AnimalSpawner could not find spawn position outside ", guildIslandDistance,
             " range of Guild Island on map '", avoidGuildIslandMapId, "'.");
  return Vec3(sea ? openSea.center.XY() : fallbackCenter);
}

void MapSpawner::Fields(FieldVisitor& field) {
  field("mapId", mapId);
  field("extraMapIds", extraMapIds);
  field("spawnCenter", spawnCenter);
  field("spawnRadius", spawnRadius);
}

void MapSpawner::OnStart() { Start(FillMaps()); }

void MapSpawner::OnDestroy() {
  if (!IsServerActive()) return;
  for (auto& object : spawned)
    if (object) GetWorld().Destroy(object.Get());
}

Routine MapSpawner::FillMaps() {
  while (!IsServerActive()) co_await NextFrame{};
  // The names are copied, as the loops below wait across frames and hold references to them.
  std::vector<std::string> maps{mapId};
  for (const std::string& map : extraMapIds)
    if (!map.empty()) maps.push_back(map);
  for (const std::string& map : maps) {
    int count = 0;
    for (const Kind& kind : KnownKinds(map))
      for (int i = 0; i < kind.count; ++i) {
        while (!CanSpawnThisFrame()) co_await NextFrame{};
        // A failed object uses up neither the frame's budget nor a place in the logged count.
        if (!TrySpawn(kind, i, map)) continue;
        RegisterSpawn();
        ++count;
      }
    Log(ClassName(), " [", map, "] spawned ", count, ' ', words.things, '.');
  }
}

void MapSpawner::SpawnForMap(const std::string& targetMapId) {
  for (const Kind& kind : KnownKinds(targetMapId))
    for (int i = 0; i < kind.count; ++i) TrySpawn(kind, i, targetMapId);
}

auto MapSpawner::KnownKinds(const std::string& map) const -> std::vector<Kind> {
  if (!MapZoneManager::GetMapBounds(map))
    LogWarning(ClassName(), " [", map, "] SeaBounds not found! ", words.all,
               " will spawn at fallback position.");
  std::vector<Kind> kinds = Kinds();
  // TrySpawn dereferences the template without asking, so kinds without one must be gone before.
  std::erase_if(kinds, [&](const Kind& kind) {
    if (GetWorld().Template(kind.templateName)) return false;
    LogWarning(ClassName(), " [", map, "] ", kind.name, " has no template and is skipped.");
    return true;
  });
  return kinds;
}

bool MapSpawner::TrySpawn(const Kind& kind, int index, const std::string& map) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  Object& object = GetWorld().Instantiate(*GetWorld().Template(kind.templateName), FindPlace(map));
  try {
    object.name = Concat(kind.name, '_', map, '_', index);
    // Has to come before Spawn, so that the object goes out with its values in place. If either
    // throws, the object is destroyed and spawning goes on with the next.
    kind.setUp(object, map);
    Spawn(object);
  } catch (const std::exception& error) {
    GetWorld().Destroy(&object);
    LogError(ClassName(), " [", map, "] ", words.operation, " '", kind.name, "' #", index,
             " FAILED: ", error.what());
    return false;
  }
  ServerSpikeDiagnostics::RecordSample(words.sample, sample, Concat(map, '/', kind.name));
  return true;
}

Vec3 MapSpawner::FindPlace(const std::string& map) const {
  return GetRandomGridPosition(MapZoneManager::GetMapBounds(map), spawnCenter, spawnRadius, map);
}

void MapSpawner::Spawn(Object& object) {
  NetServer::Current().Spawn(object);
  // Noted after the spawn has succeeded, so an object that TrySpawn destroys on failure isn't in
  // the list.
  spawned.push_back(object);
}
