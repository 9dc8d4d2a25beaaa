#pragma once
#include <optional>
#include <string>

#include "engine/vector.h"
#include "persistence/player_state.h"

class DatabaseConnection;

struct MapPlace {
  std::string mapId = "1-1";
  Vec2 position;
};

struct PlayerLoadResult : PlayerState {
  int32_t playerId = 0;
  std::string username;
  std::optional<MapPlace> beforeEvent;  // where a player on the event map came from
  PlayerSums granted;  // what the player had been granted in all when this was read
  std::string error;   // not empty: nothing else counts, and the login must end
};

// Reads what is stored of a player; one without a row gets the starting row. A column or table that
// an older schema lacks reads as its first value. Every other failure throws.
PlayerLoadResult ReadPlayer(DatabaseConnection& db, int playerId);
