#pragma once
#include "engine/component.h"

class Connection;
class NetIdentity;

// Brings sunk players back to sea, on the map where they sank.
class ServerRespawnSystem final : public Component {
 public:
  void OnStart() override;

 private:
  void OnRequest(Connection& client);
  void ReturnToSea(Connection& client, NetIdentity& ship);
};
