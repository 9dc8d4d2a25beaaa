/*
 * Keeps a map from player ids to connections for each world and repairs it on demand. A hit counts
 * only if the connection still carries that player; a miss builds the map anew from the server's
 * connections.
 */
#include "world/player_connection_index.h"

#include <unordered_map>

#include "engine/object.h"
#include "engine/per_world.h"
#include "net/net_server.h"
#include "world/ship_identity.h"

namespace {
const PerWorld<std::unordered_map<int, Ref<Connection>>> connections;  // by player id

// Gives 0 for a closed connection or one without a ship; such connections are not entered in the
// map.
int PlayerIdOf(const Connection& connection) {
  const NetIdentity* ship = connection.IsOpen() ? connection.Player() : nullptr;
  const auto* identity = ship ? ship->Get<ShipIdentity>() : nullptr;
  return identity ? identity->playerId : 0;
}

Connection* Find(int playerId) {
  auto found = connections->find(playerId);
  Connection* connection = found == connections->end() ? nullptr : found->second.Get();
  return connection && PlayerIdOf(*connection) == playerId ? connection : nullptr;
}
}  // namespace

Connection* PlayerConnectionIndex::GetOnlineConnectionByPlayerId(int playerId) {
  if (playerId <= 0) return nullptr;
  if (Connection* connection = Find(playerId)) return connection;
  connections->clear();
  NetServer::Current().ForEachConnection([](Connection& connection) {
    if (const int id = PlayerIdOf(connection); id > 0) (*connections)[id] = connection;
  });
  // A player who is offline is missed again here, so each such question costs a pass over the
  // connections.
  return Find(playerId);
}
