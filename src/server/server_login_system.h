#pragma once
#include "engine/component.h"

class Connection;
class DatabaseManager;

// Knows who is logged in, and keeps the ships of those who have just left.
class ServerLoginSystem : public Component {
 public:
  void HandleDisconnect(Connection&) {}
  void SaveAllOfflineShips(DatabaseManager&) {}
};
