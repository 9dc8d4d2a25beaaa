#pragma once
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "persistence/player_load.h"
#include "persistence/player_save.h"

class DatabaseConnection;

// Who owns a player's numbers. A player's row is written from two sides: by snapshots of the ship,
// which are absolute, and by grants (loot, prizes), which must last at once and also reach players
// without a ship. The ledger keeps one running total of grants per player and knows how much of it
// the row holds. So a snapshot is written together with the grants that came after it, and grants
// are added only as far as the row lacks them.
//
// All that is to be written of a player happens one after the other, in the order asked for, and
// stays due until it is committed. Every thread may call everything here; only what says that it
// waits touches the database.
class PlayerLedger {
 public:
  explicit PlayerLedger(std::string connectionString)
      : connectionString(std::move(connectionString)) {}

  void Grant(int playerId, const PlayerSums& sums);
  PlayerSums Granted(int playerId);

  // Makes a snapshot due, in place of an older one.
  void Add(std::shared_ptr<const PlayerSavePayload> snapshot);

  // Makes another change of the player's rows due. It runs in a transaction of its own. If the
  // database refuses it, that is logged under the name and the change is dropped.
  using SideSave = std::function<void(DatabaseConnection&)>;
  void Add(int playerId, std::string name, SideSave save);

  // Waits until everything due of the player is committed. Throws when that fails.
  void Write(int playerId);

  // Waits until the rows hold all grants, except for players who are being written anyway: their
  // turn comes with the next call.
  void WriteGrants();

  // Waits until the player's rows are up to date and reads them.
  PlayerLoadResult Load(int playerId);

  size_t CountOpen();  // players of whom something is not committed yet

 private:
  struct DueWrite {
    std::shared_ptr<const PlayerSavePayload> snapshot;  // or else:
    std::string name;
    SideSave save;
  };
  // A batch of grants whose COMMIT got no answer. If the row still is as it was before, the grants
  // are not in it.
  struct Unanswered {
    std::optional<PlayerSums> rowBefore;
    PlayerSums granted;
  };
  struct Entry {
    explicit Entry(int playerId) : playerId(playerId) {}
    const int playerId;

    // The ledger's own mutex guards these.
    PlayerSums granted;
    std::vector<std::shared_ptr<const DueWrite>> due;
    uint64_t latestVersion = 0;

    // Held while the player's rows are written or read. It guards what follows.
    std::mutex writing;
    // The part of `granted` that the row holds. Unknown after a save whose COMMIT got no answer,
    // until that save is repeated.
    std::optional<PlayerSums> inRow = PlayerSums();
    std::optional<Unanswered> unanswered;
  };

  Entry& Of(int playerId);
  PlayerSums Granted(const Entry& entry);
  void WriteDue(DatabaseConnection& db, Entry& entry);
  void WriteSnapshot(DatabaseConnection& db, Entry& entry, const PlayerSavePayload& snapshot);
  void WriteGrants(DatabaseConnection& db, const std::vector<Entry*>& entries);

  const std::string connectionString;
  std::mutex mutex;              // held for moments; guards the following
  std::map<int, Entry> entries;  // for good: somebody may wait for any of them
  std::set<Entry*> lacking;      // their rows may lack grants
};
