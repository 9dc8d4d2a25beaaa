#pragma once
#include <string>
#include <vector>

class NetIdentity;

// Knows on the server which players are on which map, so that nobody works for empty seas. Map ids
// count as written; an empty one names no map.
class MapPlayerTracker {
 public:
  static void PlayerEnteredMap(const std::string& mapId, NetIdentity& player);  // from any other
  static void PlayerLeftMap(const std::string& mapId, NetIdentity& player);
  static void Clear();

  // Ships without a client don't count.
  static bool HasPlayersInMap(const std::string& mapId);
  static int GetPlayerCount(const std::string& mapId);
  // Read these at once: they change with the next frame or the next player who comes or goes.
  static const std::vector<NetIdentity*>& TryGetPlayersSnapshotInMap(const std::string& mapId);
  static const std::vector<NetIdentity*>& GetShipsInMap(const std::string& mapId);  // offline, too

  static bool HasAnyPlayers();  // on the whole server
};
