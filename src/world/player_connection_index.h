#pragma once

class Connection;

// Finds players who are online by their account.
class PlayerConnectionIndex {
 public:
  // None for an id of 0 or less, and for a connection that has closed or lost its ship.
  static Connection* GetOnlineConnectionByPlayerId(int playerId);
};
