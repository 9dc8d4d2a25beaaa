#pragma once
#include <string>

#include "persistence/player_state.h"

class DatabaseConnection;

struct PlayerLoadResult : PlayerState {
  int32_t playerId = 0;
  PlayerSums granted;  // what the player had been granted in all when this was read
  std::string error;   // not empty: nothing else counts, and the login must end
};

// Reads what is stored of a player; one without a row gets the starting row. A column or table that
// an older schema lacks reads as its first value. Every other failure throws.
PlayerLoadResult ReadPlayer(DatabaseConnection& db, int playerId);
