/*
 * Keeps a queue of writes and a total of grants per player in memory and brings both into the
 * database. Add and Grant change memory only, under `mutex`; Write then hands the front of a
 * player's queue through WriteInTurn to WriteSnapshot or Settle, while WriteGrants adds what the
 * row still lacks. A player's `writing` is locked before `mutex`, not the other way round, and
 * `mutex` is free while statements run. A write that throws stays queued for the next Write,
 * unless a newer snapshot takes its place.
 */
#include "persistence/player_ledger.h"

#include <algorithm>

#include "engine/log.h"
#include "persistence/database.h"
#include "persistence/database_lock.h"
#include "persistence/table_rows.h"

// The caller holds `mutex`. Entries are neither moved nor removed, so the reference stays good
// after unlocking.
PlayerLedger::Entry& PlayerLedger::Of(int playerId) {
  return entries.try_emplace(playerId, playerId).first->second;
}

PlayerLedger::Entry& PlayerLedger::Find(int playerId) {
  std::lock_guard lock(mutex);
  return Of(playerId);
}

void PlayerLedger::Grant(int playerId, const PlayerSums& sums) {
  std::lock_guard lock(mutex);
  Entry& entry = Of(playerId);
  entry.granted = entry.granted + sums;
  // He stays in this set until WriteGrants has committed his whole total, even if a snapshot
  // brings the grants to the row first.
  lacking.insert(&entry);
}

PlayerSums PlayerLedger::Granted(int playerId) {
  std::lock_guard lock(mutex);
  return Of(playerId).granted;
}

PlayerSums PlayerLedger::Granted(const Entry& entry) {
  std::lock_guard lock(mutex);
  return entry.granted;
}

void PlayerLedger::Add(std::shared_ptr<PlayerSavePayload> snapshot, const Deals& open) {
  std::lock_guard lock(mutex);
  Entry& entry = Of(snapshot->playerId);
  if (snapshot->version < entry.latestVersion) return;
  entry.latestVersion = snapshot->version;
  for (const auto& deal : open) deal->OwedTo(snapshot->playerId).AddTo(*snapshot);
  // Only a snapshot at the very end is replaced; one in front of a deal stays. With snapshot 1 and
  // deal 2 due, snapshot 3 is appended, and snapshot 4 then replaces 3 alone.
  if (!entry.due.empty() && entry.due.back()->snapshot) entry.due.pop_back();
  MakeDue({{&entry}, std::move(snapshot)});
}

void PlayerLedger::Add(std::shared_ptr<OpenDeal> deal) {
  std::lock_guard lock(mutex);
  std::vector<Entry*> players;
  for (const auto& [playerId, goods] : deal->pays) players.push_back(&Of(playerId));
  MakeDue({std::move(players), nullptr, std::move(deal)});
}

// The caller holds `mutex`, so the numbers rise along each queue. The players of a deal share one
// object, which WriteInTurn recognizes by its address.
void PlayerLedger::MakeDue(DueWrite write) {
  write.number = ++lastNumber;
  const auto shared = std::make_shared<const DueWrite>(std::move(write));
  for (Entry* entry : shared->entries) entry->due.push_back(shared);
}

std::shared_ptr<const PlayerLedger::DueWrite> PlayerLedger::FirstDue(const Entry& entry) {
  std::lock_guard lock(mutex);
  return entry.due.empty() ? nullptr : entry.due.front();
}

size_t PlayerLedger::CountOpen() {
  std::lock_guard lock(mutex);
  return size_t(std::count_if(entries.begin(), entries.end(), [&](auto& entry) {
    auto& [playerId, player] = entry;
    return !player.due.empty() || lacking.contains(&player) || counted.contains(playerId) ||
           counting.contains(playerId);
  }));
}

void PlayerLedger::Write(int playerId) {
  const Entry& entry = Find(playerId);
  while (auto write = FirstDue(entry)) WriteInTurn(*write);
}

// Writes what is first due of all its players. If one of them has something older, that is written
// instead; if somebody else was quicker, nothing.
void PlayerLedger::WriteInTurn(const DueWrite& write) {
  std::vector<std::unique_lock<std::mutex>> writing;
  // Locking in the order of ids keeps two deals with common players from waiting for each other.
  for (Entry* entry : write.entries) writing.emplace_back(entry->writing);
  for (Entry* entry : write.entries) {
    const auto first = FirstDue(*entry);
    if (first.get() == &write) continue;
    // The call below locks some of these again, which std::mutex forbids to the same thread. If
    // player 1 has snapshot 5 and deal 7 due and player 2 only deal 7, Write(2) comes here with 7,
    // writes 5 and tries 7 in its next round. A higher number in front, or none, means that this
    // write is done or replaced.
    writing.clear();
    if (first && first->number < write.number) WriteInTurn(*first);
    return;
  }

  DatabaseConnection db(connectionString);
  if (write.snapshot)
    WriteSnapshot(db, *write.entries[0], *write.snapshot);
  else
    Settle(db, write);
  {
    std::lock_guard lock(mutex);
    for (Entry* entry : write.entries)  // a snapshot may have been replaced meanwhile
      std::erase_if(entry->due, [&](const auto& due) { return due.get() == &write; });
  }
  // The players' `writing` is still locked, so the callback must not write or load them on this
  // thread.
  if (write.deal && onDealEnd) onDealEnd(write.deal);
}

// Its COMMIT may have got no answer. The rows stay locked until the end of the transaction.
static bool IsInDatabase(DatabaseConnection& db, uint64_t number, const std::vector<int>& players) {
  const auto rows =
      db.Select("SELECT last_deal FROM player_data WHERE player_id IN (@players) FOR UPDATE",
                {{"players", players}});
  // One row is enough, as Settle stamps the number on them in a single statement.
  return std::any_of(rows.begin(), rows.end(), [&](const DatabaseRow& row) {
    return row.Get<uint64_t>("last_deal") == number;
  });
}

// A deal that is settled, refused or skipped leaves the queue afterwards. A transient database
// error is thrown on instead and keeps it due.
void PlayerLedger::Settle(DatabaseConnection& db, const DueWrite& write) {
  OpenDeal& open = *write.deal;
  std::vector<int> players;
  for (const auto& [playerId, goods] : open.pays) players.push_back(playerId);
  bool isSettled = false;
  try {
    // The deal must find all grants in the row. CompleteRow may open a transaction of its own, so
    // it comes before the one below.
    for (Entry* entry : write.entries) CompleteRow(db, *entry);
    DatabaseTransaction transaction(db, Isolation::ReadCommitted);
    if (!IsInDatabase(db, write.number, players)) {
      Deal deal(db, open.pays);
      open.work(deal);
      deal.Store();
      db.Execute("UPDATE player_data SET last_deal=@deal WHERE player_id IN (@players)",
                 {{"deal", write.number}, {"players", players}});
      // This must precede Commit: if that gets no answer, the next try finds the number in the
      // row, skips the work and still needs what the players get.
      open.gets = std::move(deal.gets);
      transaction.Commit();
    }
    isSettled = true;
  } catch (const Refusal& refusal) {
    open.refusal = refusal.what();
  } catch (const std::exception& error) {
    const auto* databaseError = dynamic_cast<const DatabaseError*>(&error);
    if (databaseError && databaseError->IsTransient()) throw;
    LogWarning(open.name, " skipped: ", error.what());
  }

  // Add looks at the deal under the same mutex, so a snapshot is either queued by now and
  // corrected below, or added with the deal already marked. Uncorrected, its absolute values would
  // undo the deal.
  std::lock_guard lock(mutex);
  open.isSettled = isSettled;
  if (!isSettled) return;
  for (Entry* entry : write.entries)
    for (const auto& later : entry->due)
      if (later->snapshot) {
        open.pays.at(entry->playerId).TakeFrom(*later->snapshot);
        open.gets.at(entry->playerId).AddTo(*later->snapshot);
      }
}

void PlayerLedger::WriteSnapshot(DatabaseConnection& db, Entry& entry,
                                 const PlayerSavePayload& snapshot) {
  const PlayerSums granted = Granted(entry);
  // Without gap locks: players with neighbouring ids are written at the same time.
  DatabaseTransaction transaction(db, Isolation::ReadCommitted);
  // If 100 gold had been granted at the snapshot and 150 by now, its gold is stored with 50 more,
  // and the row then holds all 150.
  WritePlayer(db, snapshot, granted - snapshot.granted);
  // Emptied before Commit, so that it stays unknown if that throws. WriteGrants then passes the
  // player over until the snapshot is repeated.
  entry.inRow.reset();
  entry.unanswered.reset();
  transaction.Commit();
  entry.inRow = granted;
}

void PlayerLedger::WriteGrants() {
  DatabaseConnection db(connectionString);
  DatabaseLock::CheckBeforeWriting(connectionString);
  std::vector<Entry*> open;
  {
    std::lock_guard lock(mutex);
    open.assign(lacking.begin(), lacking.end());
  }
  std::vector<std::unique_lock<std::mutex>> writing;
  std::erase_if(open, [&](Entry* entry) {
    // Trying instead of waiting means that no order of locking is needed here.
    std::unique_lock lock(entry->writing, std::try_to_lock);
    const bool busy = !lock;
    if (!busy) writing.push_back(std::move(lock));
    return busy;
  });
  if (!open.empty()) WriteGrants(db, open);
}

void PlayerLedger::WriteGrants(DatabaseConnection& db, const std::vector<Entry*>& players) {
  std::vector<int> ids;
  for (const Entry* entry : players) ids.push_back(entry->playerId);

  DatabaseTransaction transaction(db, Isolation::ReadCommitted);
  std::map<int, PlayerSums> rows;
  for (const auto& row : db.Select("SELECT player_id, gold, pearls, exp FROM player_data WHERE "
                                   "player_id IN (@ids) FOR UPDATE",
                                   {{"ids", ids}}))
    rows[row.Get<int>("player_id")] = {row.Get<int>("gold"), row.Get<int>("pearls"),
                                       row.Get<int>("exp")};

  std::vector<DatabaseParameters> changes;
  std::vector<std::pair<Entry*, Unanswered>> written;
  for (Entry* entry : players) {
    const auto found = rows.find(entry->playerId);
    const auto row = found == rows.end() ? std::nullopt : std::optional(found->second);
    // A changed row shows that the unanswered batch went through. If it had 500 gold before and
    // has 550 now, the 50 must not be added again; at 500, `inRow` keeps its old value and they
    // are.
    if (entry->unanswered && entry->unanswered->rowBefore != row)
      entry->inRow = entry->unanswered->granted;
    entry->unanswered.reset();
    if (!entry->inRow) continue;

    const PlayerSums granted = Granted(*entry);
    // A row with 500 gold that holds 100 of 150 granted becomes 550.
    const PlayerSums sums = row.value_or(PlayerSums()) + granted - *entry->inRow;
    changes.push_back({{"player_id", entry->playerId},
                       {"gold", AddSaturated(int32_t(0), sums.gold)},
                       {"pearls", AddSaturated(int32_t(0), sums.pearls)},
                       {"exp", AddSaturated(int32_t(0), sums.exp)}});
    written.push_back({entry, {row, granted}});
  }
  Upsert(db, "player_data", changes);

  // Noted before Commit, so that the notes remain if it throws.
  for (auto& [entry, attempt] : written) entry->unanswered = attempt;
  transaction.Commit();
  std::lock_guard lock(mutex);
  for (auto& [entry, attempt] : written) {
    entry->inRow = attempt.granted;
    entry->unanswered.reset();
    // A grant that came during the writing, such as 20 on top of 150, keeps the player in the set.
    if (entry->granted == attempt.granted) lacking.erase(entry);
  }
}

void PlayerLedger::Count(int playerId, int64_t PlayerRecords::*record, int amount) {
  std::lock_guard lock(mutex);
  Of(playerId);  // so that CountOpen finds him
  counted[playerId].*record += amount;
}

void PlayerLedger::WriteRecords() {
  {
    std::lock_guard lock(mutex);
    // A batch that an earlier call failed to write goes first; new deeds gather in `counted`
    // meanwhile.
    if (counting.empty()) counting.swap(counted);
    if (counting.empty()) return;
  }
  std::vector<DatabaseParameters> rows;
  for (const auto& [playerId, records] : counting)
    rows.push_back({{"pvp", records.pvpDamage},
                    {"pirate", records.pirateDamage},
                    {"npcs", records.npcKills},
                    {"players", records.playerKills},
                    {"monsters", records.monsterKills},
                    {"boardings", records.boardings},
                    {"id", playerId}});
  DatabaseConnection db(connectionString);
  try {
    db.ExecuteEach(
        "UPDATE player_data SET pvp_damage_total = pvp_damage_total + @pvp, "
        "pirate_damage_total = pirate_damage_total + @pirate, npc_kills = npc_kills + @npcs, "
        "player_kills = player_kills + @players, monster_kills = monster_kills + @monsters, "
        "boarding_count = boarding_count + @boardings WHERE player_id=@id",
        rows);
  } catch (const DatabaseError& error) {
    // The statement adds to the columns, so repeating a batch that did get through would count it
    // twice. Without an answer it is dropped; after other transient errors it waits for the next
    // call.
    if (error.IsTransient() && error.number != DatabaseError::NoAnswer) throw;
    LogWarning("Records of ", rows.size(), " players skipped: ", error.what());
  }
  std::lock_guard lock(mutex);
  counting.clear();
}

void PlayerLedger::CompleteRow(DatabaseConnection& db, Entry& entry) {
  if (entry.unanswered || entry.inRow != Granted(entry)) WriteGrants(db, {&entry});
}

PlayerLoadResult PlayerLedger::Load(int playerId) try {
  Entry& entry = Find(playerId);
  std::unique_lock writing(entry.writing);
  // Write locks `writing` itself, so it is released for the call. Something new may be due by the
  // time it is locked again, hence the loop.
  while (FirstDue(entry)) {
    writing.unlock();
    Write(playerId);
    writing.lock();
  }
  DatabaseConnection db(connectionString);
  CompleteRow(db, entry);
  auto player = ReadPlayer(db, playerId);
  // This is the part in the row, not the current total, so that it matches the gold, pearls and
  // experience just read. The empty queue ensures that it is known.
  player.granted = *entry.inRow;
  player.username =
      db.SelectValue<std::string>("SELECT username FROM accounts WHERE id=@id", {{"id", playerId}})
          .value_or("");
  return player;
} catch (const std::exception& error) {
  PlayerLoadResult failed;
  failed.playerId = playerId;
  failed.error = error.what();
  return failed;
}
