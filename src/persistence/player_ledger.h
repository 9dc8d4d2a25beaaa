#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/clock.h"
#include "persistence/deal.h"
#include "persistence/player_load.h"
#include "persistence/player_save.h"

// Who owns a player's numbers. A player's row is written from three sides: by snapshots of the
// ship, which are absolute, by grants (loot, prizes), which must last at once and also reach
// players without a ship, and by deals, which change the row first and the ship afterwards.
//
// The ledger keeps one running total of grants per player and knows how much of it the row holds.
// So a snapshot is written together with the grants that came after it, and grants are added only
// as far as the row lacks them. A snapshot of a ship that lacks a deal gets it added, whether the
// deal is settled before the snapshot is due or after.
//
// All that is to be written of a player happens one after the other, in the order asked for, and
// stays due until it is committed. Every thread may call everything here; only what says that it
// waits touches the database.
class PlayerLedger {
 public:
  // `onDealEnd` is called on the thread that wrote the deal.
  using DealEnd = std::function<void(std::shared_ptr<OpenDeal>)>;
  explicit PlayerLedger(std::string connectionString, DealEnd onDealEnd = {})
      : connectionString(std::move(connectionString)), onDealEnd(std::move(onDealEnd)) {}

  void Grant(int playerId, const PlayerSums& sums);
  PlayerSums Granted(int playerId);

  void Count(int playerId, int64_t PlayerRecords::*record, int amount);

  // Makes a snapshot due, in place of the one before. `open`: the deals whose outcome the ship has
  // not felt yet.
  using Deals = std::vector<std::shared_ptr<OpenDeal>>;
  void Add(std::shared_ptr<PlayerSavePayload> snapshot, const Deals& open = {});

  void Add(std::shared_ptr<OpenDeal> deal);

  // Waits until everything due of the player is committed. Throws when that fails.
  void Write(int playerId);

  // Waits until the rows hold all grants, except for players who are being written anyway: their
  // turn comes with the next call. Throws when the database is away, even if nothing is to be done.
  void WriteGrants();

  // Waits until the rows hold all that has been counted. Should the line break just then, nobody
  // knows whether they do, and these few deeds may be lost.
  void WriteRecords();

  // Waits until the player's rows are up to date and reads them.
  PlayerLoadResult Load(int playerId);

  size_t CountOpen();  // players of whom something is not committed yet

 private:
  struct Entry;
  struct DueWrite {
    std::vector<Entry*> entries;                  // of its players, by their ids
    std::shared_ptr<PlayerSavePayload> snapshot;  // or else:
    std::shared_ptr<OpenDeal> deal;
    uint64_t number = 0;  // a later one has a higher one, also after a restart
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
  Entry& Find(int playerId);
  PlayerSums Granted(const Entry& entry);
  std::shared_ptr<const DueWrite> FirstDue(const Entry& entry);
  void MakeDue(DueWrite write);
  void WriteInTurn(const DueWrite& write);
  void WriteSnapshot(DatabaseConnection& db, Entry& entry, const PlayerSavePayload& snapshot);
  void Settle(DatabaseConnection& db, const DueWrite& write);
  void WriteGrants(DatabaseConnection& db, const std::vector<Entry*>& entries);
  void CompleteRow(DatabaseConnection& db, Entry& entry);

  const std::string connectionString;
  const DealEnd onDealEnd;
  std::mutex mutex;                                // held for moments; guards the following
  std::map<int, Entry> entries;                    // for good: somebody may wait for any of them
  std::set<Entry*> lacking;                        // their rows may lack grants
  std::map<int, PlayerRecords> counted, counting;  // by player; the second are being written
  uint64_t lastNumber = uint64_t(UtcMilliseconds()) * 1000;
};
