#pragma once
#include <optional>
#include <string>

#include "engine/vector.h"
#include "net/transport.h"

class Connection;

// The event on the map TropicalMap: who is there, and where they came from.
class ServerTropicalSystem {
 public:
  struct PreviousPlace {
    std::string mapId;
    Vec3 position;
  };

  static ServerTropicalSystem* Instance() { return nullptr; }  // none while there is no event

  std::optional<PreviousPlace> TryGetPreviousMapForRespawn(ConnectionId) { return {}; }
  void OnPlayerRespawnedOutOfTropical(ConnectionId) {}

  // Who loses the connection there may stay, if he is back in time.
  void MarkReconnectStayInside(int /*playerId*/) {}
  void ClearReconnectStayInside(int /*playerId*/) {}
  void OnPlayerDisconnected(ConnectionId) {}
  void HandlePlayerAfterLogin(Connection&) {}
};
