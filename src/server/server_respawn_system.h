#pragma once
#include <unordered_map>

#include "engine/component.h"
#include "net/transport.h"

class Connection;
class NetIdentity;

// Brings sunk players back to sea, on the map where they sank.
class ServerRespawnSystem final : public Component {
 public:
  void OnStart() override;

 private:
  void OnRequest(Connection& client);
  void ReturnToSea(Connection& client, NetIdentity& ship);

  std::unordered_map<ConnectionId, double> lastRequests;
};
