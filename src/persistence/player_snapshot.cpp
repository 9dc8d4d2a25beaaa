/*
 * Collects a player's values from the saved parts of his object into one numbered snapshot, and
 * tells whether that object has been loaded.
 */
#include "persistence/player_snapshot.h"

#include <atomic>

#include "engine/log.h"
#include "engine/object.h"
#include "persistence/player_save.h"

static const Registered<StoredPlayer> registered;

bool HasItsStoredState(const Object& player) {
  const auto* stored = player.Get<StoredPlayer>();
  return !stored || stored->isApplied;
}

std::shared_ptr<PlayerSavePayload> TakeSnapshot(const StoredPlayer& player,
                                                const PlayerSums& granted) try {
  static std::atomic<uint64_t> lastVersion = 0;
  auto snapshot = std::make_shared<PlayerSavePayload>();
  snapshot->playerId = player.playerId;
  snapshot->version = ++lastVersion;
  snapshot->granted = granted;
  // Emptied so that, if no part names a map, the save keeps the stored place instead of a starting
  // one.
  snapshot->mapId.clear();
  for (const SavedPart* part : player.parts) part->AddTo(*snapshot);
  return snapshot;
} catch (const std::exception& error) {
  LogError("BuildPayload failed: ", error.what());
  return {};
}
