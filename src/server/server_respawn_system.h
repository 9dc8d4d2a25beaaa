#pragma once
#include "engine/component.h"

class Connection;
class PlayerHealth;

// Brings sunk players back to sea, on the map where they sank.
class ServerRespawnSystem final : public Component {
 public:
  void OnStart() override;
  void ReturnToSea(Connection& client, int hitPoints);

 private:
  void OnRequest(Connection& client);
  Routine ReturnOnceSunk(Ref<PlayerHealth> health);
};
