#pragma once
#include <optional>
#include <string>

#include "engine/component.h"
#include "engine/vector.h"
#include "net/transport.h"

class Connection;

// The event map, which players enter for a while and leave to where they came from.
class ServerTropicalSystem : public Component {
 public:
  static constexpr char MapId[] = "TropicalMap";
  static ServerTropicalSystem* Instance() { return nullptr; }  // none while there is no event

  struct Place {
    std::string mapId;
    Vec2 position;
  };
  // Where the connection's player was before.
  std::optional<Place> TryGetPreviousMapForRespawn(ConnectionId) { return {}; }
  void OnPlayerRespawnedOutOfTropical(ConnectionId) {}

  // Who loses the connection here may stay when he comes back soon.
  void MarkReconnectStayInside(int) {}
  void ClearReconnectStayInside(int) {}
  void OnPlayerDisconnected(ConnectionId) {}
  void HandlePlayerAfterLogin(Connection&) {}
};
