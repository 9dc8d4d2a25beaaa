#pragma once
#include <cstdint>
#include <vector>

#include "persistence/player_state.h"

class DatabaseConnection;

// A snapshot of a player, never changed once it is taken, so that threads may share it.
struct PlayerSavePayload : PlayerState {
  int32_t playerId = 0;
  uint64_t version = 0;  // a later snapshot has a higher one
  PlayerSums granted;    // what the player had been granted in all when it was taken
};

// The statements of a save, for use inside a transaction. `grantedSince` is what the player was
// granted after the snapshot. An empty map, ammunition or harpoon leaves the stored one.
// What a column refuses is logged and missing; all else is stored.
void WritePlayer(DatabaseConnection& db, const PlayerSavePayload& player,
                 const PlayerSums& grantedSince);

// Writes a player who was read before, as far as he has changed.
void WriteChanges(DatabaseConnection& db, const PlayerSavePayload& player,
                  const PlayerState& before);

void WriteElites(DatabaseConnection& db, int playerId, const std::vector<int32_t>& ownedElites);
