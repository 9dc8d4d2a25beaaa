#pragma once
#include "engine/component.h"
#include "world/calm_countdown.h"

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
  void LogOut(Connection& client);

  float logoutRequestCooldown = 1.5f;
  CalmCountdown countdown{*this};
};
