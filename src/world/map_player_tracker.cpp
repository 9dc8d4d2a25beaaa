/*
 * Keeps the ships that entered each map and derives two lists of plain pointers from them for the
 * readers. Entering and leaving change `entered` and set isChanged; all questions about one map go
 * through PlayersOf, which rebuilds the lists after such a change or in a new frame. HasAnyPlayers
 * asks the server's connections instead.
 */
#include "world/map_player_tracker.h"

#include <unordered_map>

#include "engine/world.h"
#include "net/net_server.h"

namespace {
struct MapPlayers {
  std::vector<Ref<NetIdentity>> entered;
  std::vector<NetIdentity*> ships, players;  // as of that frame
  uint64_t frame = 0;
  bool isChanged = true;
};
const PerWorld<std::unordered_map<std::string, MapPlayers>> maps;
}  // namespace

static void Remove(MapPlayers& map, const NetIdentity& player) {
  // With |= a removal that finds nothing doesn't wipe out a change that is still waiting for its
  // rebuild.
  map.isChanged |= std::erase(map.entered, &player) > 0;
}

void MapPlayerTracker::PlayerEnteredMap(const std::string& mapId, NetIdentity& player) {
  // Taken off every map first, so a ship is on one map at most and is listed once even if it
  // enters the same map again.
  for (auto& [id, map] : *maps) Remove(map, player);
  if (mapId.empty()) return;
  MapPlayers& map = (*maps)[mapId];
  map.entered.push_back(player);
  map.isChanged = true;
}

void MapPlayerTracker::PlayerLeftMap(const std::string& mapId, NetIdentity& player) {
  if (auto found = maps->find(mapId); found != maps->end()) Remove(found->second, player);
}

void MapPlayerTracker::Clear() { maps->clear(); }

static const MapPlayers& PlayersOf(const std::string& mapId) {
  static const MapPlayers nobody;
  auto found = maps->find(mapId);
  if (found == maps->end()) return nobody;

  MapPlayers& map = found->second;
  const uint64_t frame = World::Current().frame;
  // The exchange has to come first. Behind the frame test it would be skipped in a new frame, and
  // the flag left set would cause a second rebuild.
  if (!std::exchange(map.isChanged, false) && map.frame == frame) return map;
  map.frame = frame;
  map.ships.clear();
  map.players.clear();
  std::erase_if(map.entered, [](auto& ship) { return !ship; });
  for (auto& ship : map.entered) {
    map.ships.push_back(ship.Get());
    // Nothing reports a change of owner here; the rebuild in the next frame picks it up.
    if (ship->Owner()) map.players.push_back(ship.Get());
  }
  return map;
}

const std::vector<NetIdentity*>& MapPlayerTracker::TryGetPlayersSnapshotInMap(
    const std::string& mapId) {
  return PlayersOf(mapId).players;
}
const std::vector<NetIdentity*>& MapPlayerTracker::GetShipsInMap(const std::string& mapId) {
  return PlayersOf(mapId).ships;
}

bool MapPlayerTracker::HasPlayersInMap(const std::string& mapId) {
  return !TryGetPlayersSnapshotInMap(mapId).empty();
}
int MapPlayerTracker::GetPlayerCount(const std::string& mapId) {
  return int(TryGetPlayersSnapshotInMap(mapId).size());
}

bool MapPlayerTracker::HasAnyPlayers() {
  if (!IsServerActive()) return false;
  bool any = false;
  NetServer::Current().ForEachConnection([&](Connection& one) { any |= one.Player() != nullptr; });
  return any;
}
