#pragma once
#include <functional>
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

  // Takes the player there after a countdown, then calls back; a countdown that is broken off never
  // does. False if it can't begin.
  bool RequestEnter(Connection&, std::function<void()> /*onFinishSuccess*/) { return false; }

  void OnTropicalNpcKilled(Vec3 /*deathPosition*/) {}
  void OnTropicalBossKilled() {}

  std::optional<PreviousPlace> TryGetPreviousMapForRespawn(ConnectionId) { return {}; }
  void OnPlayerRespawnedOutOfTropical(ConnectionId) {}

  // Who loses the connection there may stay, if he is back in time.
  void MarkReconnectStayInside(int /*playerId*/) {}
  void ClearReconnectStayInside(int /*playerId*/) {}
  void OnPlayerDisconnected(ConnectionId) {}
  void HandlePlayerAfterLogin(Connection&) {}
};
