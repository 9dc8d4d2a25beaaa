#pragma once
#include <unordered_map>

#include "engine/component.h"
#include "net/transport.h"

class Connection;

// Lets players leave. A countdown runs first, which ends when the ship moves, fights or is hit; the
// ship then goes with its player. Who has been sunk leaves at once.
class ServerLogoutSystem final : public Component {
 public:
  // The server sends an idle player away.
  void StartLogoutForConnection(Connection& client);

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  void OnRequest(Connection& client);
  void OnCancel(Connection& client);
  Routine CountDown(Ref<Connection> client, bool isParking);
  void LogOut(Connection& client);

  int logoutTime = 10;
  float logoutRequestCooldown = 1.5f;
  bool parkMovingShipBeforeLogout = true;  // a ship under way sails aside before it stops
  int logoutParkingCells = 1;
  int logoutParkingSearchRadius = 4;
  float logoutParkingMaxWait = 1.25f;

  std::unordered_map<ConnectionId, RoutineHandle> countdowns;
  uint64_t lastLogoutFrame = 0;  // one ship leaves in a frame
};
