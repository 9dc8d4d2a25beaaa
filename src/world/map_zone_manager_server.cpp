/*
 * Decides on the server where ships go. Jump requests, placements and teleports each settle a map
 * and a position and then meet in MoveTo, which changes the tracker, the synced id, the bounds,
 * the position and the visibility group before it tells the owner. Jumps and teleports store the
 * new position afterwards; ServerSetMap leaves that out. AddTo fills in map and position for a
 * player's save.
 */
#include <algorithm>
#include <cmath>

#include "combat/player_health.h"
#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "persistence/database_manager.h"
#include "persistence/player_save.h"
#include "player/player_currency.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/world_resync.h"
#include "world/edge_spawn_safety.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static constexpr float teleportGrace = 0.05f;
static constexpr int searchedCells = 64;

static Vec2 ClampInside(const Bounds& sea, Vec2 point) {
  // Keeps one unit away from the edges: in a sea from -50 to 50, 60 becomes 49. If the sea is
  // narrower than two units, low lies above high and the result is high, a case that std::clamp
  // doesn't allow.
  const Vec3 low = sea.Min() + Vec3(1, 1), high = sea.Max() - Vec3(1, 1);
  return {std::min(std::max(point.x, low.x), high.x), std::min(std::max(point.y, low.y), high.y)};
}

void MapZoneManager::OnServerStart() {
  if (LoginSpawnVisibilityGate::Hides(*this)) return;  // it comes to its stored map
  SwitchBounds();
  Identity()->SetGroup(MapIdToGuid(currentMapId));
  MapPlayerTracker::PlayerEnteredMap(currentMapId, *Identity());
}
void MapZoneManager::OnServerStop() { MapPlayerTracker::PlayerLeftMap(currentMapId, *Identity()); }

void MapZoneManager::OnJumpRequest(std::string targetZoneId, std::string spawnSide) {
  // A client may send anything; only a neighbour's name is used any further.
  const ZoneDef* here = FindZone(currentMapId);
  const MapEdge* edge = MapEdge::WithSpawnSide(spawnSide);
  // The side picks the edge, and the target must be the neighbour there. Where an edge has no
  // neighbour, an empty target would match, but FindZone finds no zone for it.
  if (!here || !edge || here->*edge->neighbour != targetZoneId || !FindZone(targetZoneId)) return;
  BoxCollider* target = GetMapBounds(targetZoneId);
  BoxCollider* current = GetMapBounds(currentMapId);
  if (!target || !current) return;

  const auto* health = Get<PlayerHealth>();
  if (health && health->isDead) return;
  if (const int level = GetRequiredLevelForMap(targetZoneId); PlayerLevel() < level)
    return TargetMapJumpBlocked(targetZoneId, level, PlayerLevel());
  if (health && IsPveMapId(targetZoneId)) {
    const double locked = health->lastDamagedTime + jumpLockAfterDamage - GetWorld().time;
    // Rounded up, so the message names at least one second. With damage at 100 and a request at
    // 102.5, 3.5 s remain and the player reads 4; from 106 on the jump goes through.
    if (locked > 0)
      return TargetMapJumpBlockedByRecentPvpDamage(targetZoneId, int(std::ceil(locked)));
  }
  const Vec3 ship = GetObject().Position();
  // Measured from the server's own position of the ship, as the request carries none.
  if (!edge->IsReached(current->WorldBounds(), ship.XY(), serverBorderCheckMinTolerance)) return;

  Vec3 arrival(edge->Arrival(current->WorldBounds(), target->WorldBounds(), ship.XY(), spawnInset),
               ship.z);
  // With a grid the ship arrives at the centre of a cell, or at a free place found from there if
  // that cell is blocked. Without a grid the computed point is used as it is.
  if (const Grid* grid = GetWorld().FindFirst<Grid>()) {
    const Cell cell = grid->At(arrival.XY());
    arrival = EdgeSpawnSafety::IsBlocked(grid, cell)
                  ? GetSafeSpawnPositionInMap(targetZoneId, arrival)
                  : Vec3(grid->Center(cell), ship.z);
  }
  // The move comes first, because SavePosition reads the map and position that the ship has by
  // then.
  MoveTo(targetZoneId, arrival);
  SavePosition();
}

void MapZoneManager::ServerSetMap(const std::string& mapId, float posX, float posY) {
  if (!ServerOnly()) return;
  const std::string map = mapId.empty() ? "1-1" : mapId;
  Vec3 position = GetObject().Position();
  // Only two zeros together mean "stay here"; (0, 5) is taken as a place.
  if (posX || posY) position = {posX, posY, position.z};
  MoveTo(map, GetSafeSpawnPositionInMap(map, position));
}

void MapZoneManager::ServerTeleportToMap(const std::string& mapId, float posX, float posY) {
  if (!ServerOnly()) return;
  const std::string map = mapId.empty() ? "1-1" : mapId;
  Vec3 position(posX, posY, GetObject().Position().z);
  // On a map without a box, (0, 0) remains the starting point.
  if (BoxCollider* sea = GetMapBounds(map); sea && !posX && !posY)
    position = Vec3(sea->WorldBounds().center.XY(), position.z);
  MoveTo(map, GetSafeSpawnPositionInMap(map, position));

  // Who sinks finds the ship where it sank.
  const auto* health = Get<PlayerHealth>();
  // Must follow MoveTo, since IsInDeathZone looks at the map that the ship is on now. A dead ship
  // moved to any other map is still saved.
  if (!health || !health->isDead || !IsInDeathZone()) SavePosition();
}

void MapZoneManager::AddTo(PlayerSavePayload& player) const {
  player.mapId = currentMapId;
  player.posX = GetObject().Position().x;
  player.posY = GetObject().Position().y;
  const auto* health = Get<PlayerHealth>();
  // A dead ship is saved where it died, wherever it waits now. If no map of death is recorded, the
  // current place stands.
  if (!health || !health->isDead || health->deathMapId.empty()) return;
  player.mapId = health->deathMapId;
  player.posX = health->deathPosX;
  player.posY = health->deathPosY;
}

void MapZoneManager::ServerTeleportToRevor() { ServerTeleportToMap(deathZoneId, 0, 0); }

Vec3 MapZoneManager::GetSafeSpawnPositionInMap(const std::string& mapId, Vec3 candidate) const {
  // Off the server the result is the zero vector, not the candidate.
  if (!ServerOnly()) return {};
  const BoxCollider* sea = GetMapBounds(mapId);
  // Clamped first, so the search starts inside the sea. Without a box the candidate is passed on
  // unchanged.
  if (sea) candidate = Vec3(ClampInside(sea->WorldBounds(), candidate.XY()), candidate.z);
  const Grid* grid = GetWorld().FindFirst<Grid>();
  return EdgeSpawnSafety::GetSafeGridPosition(grid, sea, candidate, searchedCells);
}

Vec2 MapZoneManager::RandomPlaceOn(const std::string& mapId) {
  static constexpr float edgeMargin = 3;
  const BoxCollider* sea = GetMapBounds(mapId);
  if (!sea) return {};
  const Bounds bounds = sea->WorldBounds();
  const auto anywhere = [](float center, float halfSize) {
    // With centre 10 and half size 50 the range is -37 to 57. A half size of 3 or less leaves no
    // room, and the centre itself comes out.
    const float room = std::max(halfSize - edgeMargin, 0.f);
    return World::Current().random.Float(center - room, center + room);
  };
  const float x = anywhere(bounds.center.x, bounds.halfSize.x);
  return {x, anywhere(bounds.center.y, bounds.halfSize.y)};
}

void MapZoneManager::MoveTo(const std::string& mapId, Vec3 position) {
  // Copied, because the field is overwritten below while the old map's group is still needed at
  // the end.
  const std::string before = currentMapId;
  if (auto* purse = Get<PlayerCurrency>()) purse->lastLegitimateTeleportTime = GetWorld().time;
  // This also takes the ship off its old map, so no PlayerLeftMap is needed.
  MapPlayerTracker::PlayerEnteredMap(mapId, *Identity());
  currentMapId = mapId;
  SwitchBounds();
  // In place before the new map's players see it.
  auto& ship = *Get<ShipRouteMove>();
  ship.ForceTeleportSnap(position, teleportGrace);
  Identity()->SetGroup(MapIdToGuid(mapId));
  // The ship is in its new group by now, so the old map's objects are checked against that and not
  // against the group they share.
  ServerDropConnectionFromObservedObjectsInMap(before);

  WorldResync::RebuildAround(*Identity());
  // Position and epoch are read after the snap, so the owner gets what the server now holds.
  TargetOnTeleported(mapId, GetObject().Position(), ship.teleportEpoch);
}

void MapZoneManager::SavePosition() const {
  const int playerId = Get<ShipRouteMove>()->playerId;
  const Vec3 position = GetObject().Position();
  // Without a database, or with a playerId of 0 or less, nothing is stored and the caller isn't
  // told.
  if (auto* database = GetWorld().FindFirst<DatabaseManager>(); database && playerId > 0)
    database->SaveMapPosition(playerId, currentMapId, position.x, position.y);
}

// The player stops seeing the old map at once, not only at the next sweep.
void MapZoneManager::ServerDropConnectionFromObservedObjectsInMap(
    const std::string& oldMapId) const {
  // A ship without a client observes nothing that would have to be dropped.
  if (!Owner()) return;
  NetServer& server = NetServer::Current();
  const Guid group = MapIdToGuid(oldMapId);
  // Goes through all objects of the server, but rebuilds only those of the old map that this owner
  // still observes.
  server.objects.ForEach([&](NetIdentity& other) {
    if (&other != Identity() && other.Group() == group && other.IsObservedBy(*Owner()))
      server.RebuildObservers(other);
  });
}
