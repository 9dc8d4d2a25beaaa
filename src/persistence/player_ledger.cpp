#include "persistence/player_ledger.h"

#include <algorithm>

#include "engine/log.h"
#include "persistence/database.h"
#include "persistence/table_rows.h"

PlayerLedger::Entry& PlayerLedger::Of(int playerId) {
  return entries.try_emplace(playerId, playerId).first->second;
}

void PlayerLedger::Grant(int playerId, const PlayerSums& sums) {
  std::lock_guard lock(mutex);
  Entry& entry = Of(playerId);
  entry.granted = entry.granted + sums;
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

void PlayerLedger::Add(std::shared_ptr<const PlayerSavePayload> snapshot) {
  std::lock_guard lock(mutex);
  Entry& entry = Of(snapshot->playerId);
  if (snapshot->version < entry.latestVersion) return;
  entry.latestVersion = snapshot->version;
  std::erase_if(entry.due, [](const auto& write) { return bool(write->snapshot); });
  entry.due.push_back(std::make_shared<DueWrite>(DueWrite{std::move(snapshot)}));
}

void PlayerLedger::Add(int playerId, std::string name, SideSave save) {
  std::lock_guard lock(mutex);
  Of(playerId).due.push_back(
      std::make_shared<DueWrite>(DueWrite{nullptr, std::move(name), std::move(save)}));
}

size_t PlayerLedger::CountOpen() {
  std::lock_guard lock(mutex);
  return size_t(std::count_if(entries.begin(), entries.end(), [&](auto& entry) {
    return !entry.second.due.empty() || lacking.contains(&entry.second);
  }));
}

void PlayerLedger::Write(int playerId) {
  Entry* entry;
  {
    std::lock_guard lock(mutex);
    entry = &Of(playerId);
  }
  std::lock_guard writing(entry->writing);
  {
    std::lock_guard lock(mutex);
    if (entry->due.empty()) return;
  }
  DatabaseConnection db(connectionString);
  WriteDue(db, *entry);
}

static void RunSideSave(DatabaseConnection& db, const std::string& name,
                        const PlayerLedger::SideSave& save) {
  try {
    DatabaseTransaction transaction(db);
    save(db);
    transaction.Commit();
  } catch (const DatabaseError& error) {
    if (error.IsTransient()) throw;
    LogWarning(name, " skipped: ", error.what());
  }
}

void PlayerLedger::WriteDue(DatabaseConnection& db, Entry& entry) {
  for (;;) {
    std::shared_ptr<const DueWrite> write;
    {
      std::lock_guard lock(mutex);
      if (entry.due.empty()) return;
      write = entry.due.front();
    }
    if (write->snapshot)
      WriteSnapshot(db, entry, *write->snapshot);
    else
      RunSideSave(db, write->name, write->save);
    std::lock_guard lock(mutex);
    std::erase(entry.due, write);  // a snapshot may have been replaced meanwhile
  }
}

void PlayerLedger::WriteSnapshot(DatabaseConnection& db, Entry& entry,
                                 const PlayerSavePayload& snapshot) {
  const PlayerSums granted = Granted(entry);
  // Without gap locks: players with neighbouring ids are written at the same time.
  DatabaseTransaction transaction(db, Isolation::ReadCommitted);
  WritePlayer(db, snapshot, granted - snapshot.granted);
  entry.inRow.reset();
  entry.unanswered.reset();
  transaction.Commit();
  entry.inRow = granted;
}

void PlayerLedger::WriteGrants() {
  std::vector<Entry*> open;
  {
    std::lock_guard lock(mutex);
    open.assign(lacking.begin(), lacking.end());
  }
  std::vector<std::unique_lock<std::mutex>> writing;
  std::erase_if(open, [&](Entry* entry) {
    std::unique_lock lock(entry->writing, std::try_to_lock);
    const bool busy = !lock;
    if (!busy) writing.push_back(std::move(lock));
    return busy;
  });
  if (open.empty()) return;
  DatabaseConnection db(connectionString);
  WriteGrants(db, open);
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
    if (entry->unanswered && entry->unanswered->rowBefore != row)
      entry->inRow = entry->unanswered->granted;
    entry->unanswered.reset();
    if (!entry->inRow) continue;

    const PlayerSums granted = Granted(*entry);
    const PlayerSums sums = row.value_or(PlayerSums()) + granted - *entry->inRow;
    changes.push_back({{"player_id", entry->playerId},
                       {"gold", AddSaturated(int32_t(0), sums.gold)},
                       {"pearls", AddSaturated(int32_t(0), sums.pearls)},
                       {"exp", AddSaturated(int32_t(0), sums.exp)}});
    written.push_back({entry, {row, granted}});
  }
  Upsert(db, "player_data", changes);

  for (auto& [entry, attempt] : written) entry->unanswered = attempt;
  transaction.Commit();
  std::lock_guard lock(mutex);
  for (auto& [entry, attempt] : written) {
    entry->inRow = attempt.granted;
    entry->unanswered.reset();
    if (entry->granted == attempt.granted) lacking.erase(entry);
  }
}

PlayerLoadResult PlayerLedger::Load(int playerId) try {
  Entry* entry;
  {
    std::lock_guard lock(mutex);
    entry = &Of(playerId);
  }
  std::lock_guard writing(entry->writing);
  DatabaseConnection db(connectionString);
  WriteDue(db, *entry);
  if (entry->unanswered || entry->inRow != Granted(*entry)) WriteGrants(db, {entry});
  auto player = ReadPlayer(db, playerId);
  player.granted = *entry->inRow;
  return player;
} catch (const std::exception& error) {
  PlayerLoadResult failed;
  failed.playerId = playerId;
  failed.error = error.what();
  return failed;
}
