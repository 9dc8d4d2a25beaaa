/*
 * Carries players' changes and questions from the main thread to the database and brings the
 * answers back. A ship's state goes from MarkDirty into a list, from there in small portions
 * through Save into the ledger, and the save queue is told whose turn it is. A deal takes its
 * price from the ships in Carry and gives them what they are owed in End. Answers from other
 * threads wait in two action queues until OnUpdate runs them, so ships are changed on the main
 * thread alone. OnCreate has to come first, since it makes the ledger and the queue.
 */
#include "persistence/database_manager.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

#include "engine/clock.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "persistence/database.h"
#include "persistence/database_lock.h"
#include "persistence/player_ledger.h"
#include "persistence/save_queue.h"
#include "persistence/schema.h"
#include "persistence/table_rows.h"

static const Registered<DatabaseManager> registered;

// Work is spread over frames: 200 dirty ships at a 15-second mark need 40 frames for their
// snapshots.
static constexpr size_t savesPerFrame = 5, maxSaveQueueSize = 5000;
static constexpr int actionsPerFrame = 2, dealsPerFrame = 20;
static constexpr double actionBudgetMs = 0.5, batchSaveInterval = 15, fullWarningInterval = 30;

DatabaseManager::DatabaseManager() = default;
DatabaseManager::~DatabaseManager() = default;

// The variable wins over the file, and a blank one counts as unset. Both are trimmed, so a line
// end behind the text does no harm. A file that can't be opened is logged and then reads as empty,
// which gives no result.
std::optional<std::string> DatabaseManager::TryGetServerConnectionString() {
  const char* value = std::getenv("GAME_DB_CONNECTION");
  if (value && !IsBlank(value)) return std::string(Trim(value));

  const char* path = std::getenv("GAME_DB_CONFIG_PATH");
  if (!path || IsBlank(path)) return {};
  std::ifstream file(path);
  if (!file) LogError("Failed to read private DB config: ", path, ": ", std::strerror(errno));
  const std::string text(std::istreambuf_iterator<char>(file), {});
  if (IsBlank(text)) return {};
  return std::string(Trim(text));
}

void DatabaseManager::Fields(FieldVisitor& field) {
  field("logSaveSummaryToConsole", logSaveSummaryToConsole);
  field("saveSummaryIntervalSeconds", saveSummaryIntervalSeconds);
}

void DatabaseManager::OnCreate() {
  NetServer::Current().takesOrders = [](const NetIdentity& player) {
    return HasItsStoredState(player.GetObject());
  };
  if (auto found = TryGetServerConnectionString())
    connectionString = *found;
  else
    LogError("No database: set GAME_DB_CONNECTION or GAME_DB_CONFIG_PATH.");
  // The callback holds the queue itself, so a deal can still be pushed when the manager is gone.
  // It uses `this` only inside the action, which runs in Run.
  ledger = std::make_shared<PlayerLedger>(
      connectionString, [this, ended = endedDeals](std::shared_ptr<OpenDeal> deal) {
        ended->Push([this, deal = std::move(deal)] { End(deal); });
      });
  saves = std::make_unique<SaveQueue>(*ledger);
}

void DatabaseManager::OnDestroy() {
  if (!isShuttingDown) Flush();
  saves.reset();
}

// Each queue has its own limit and its own half millisecond, so slow login callbacks can't keep
// ended deals waiting.
void DatabaseManager::OnUpdate() {
  Run(*mainThread, actionsPerFrame);
  Run(*endedDeals, dealsPerFrame);
}

// The time is checked between actions, never within one: if the first takes 0.6 ms, the others
// wait for the next frame.
void DatabaseManager::Run(ActionQueue& actions, int most) {
  const Stopwatch watch;
  for (int i = 0; i < most && watch.Milliseconds() <= actionBudgetMs; ++i) {
    const auto action = actions.Take();
    if (!action) return;
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    // The action has already left its queue. An error ends this one alone, and it isn't tried
    // again.
    try {
      action();
    } catch (const std::exception& error) {
      LogError("MainThread callback error: ", error.what());
    }
    ServerSpikeDiagnostics::RecordSample("DB.MainThreadCallback", sample);
  }
}

void DatabaseManager::OnLateUpdate() {
  const double now = GetWorld().time;
  // WasPutBack says yes only once, so all ships have to be marked in this very frame. Those still
  // loading are passed over by MarkDirty. The save time is set to now so that the batch below
  // begins at once.
  if (lock && lock->WasPutBack()) {
    for (const auto& [playerId, ship] : ships)
      if (ship) MarkDirty(ship->GetObject());
    nextSaveTime = now;
  }
  if (now >= nextSaveTime) {
    // Counted from now rather than from the missed mark, so a long frame isn't followed by several
    // batches in a row.
    nextSaveTime = now + batchSaveInterval;
    FlushDirtyPlayers();
  }
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  SaveDirtyPlayers();
  ServerSpikeDiagnostics::RecordSample("DB.PendingSaveQueue", sample);
  saves->Wake();
  if (logSaveSummaryToConsole && GetWorld().headless && now >= nextSummaryTime) PrintSaveSummary();
  if (IsTakenOver() && !GetWorld().HasQuit()) {
    LogError("Another server has taken over the database. This one ends and stores nothing more.");
    GetWorld().Quit(1);
  }
}

void DatabaseManager::LockDatabase() { lock = std::make_unique<DatabaseLock>(connectionString); }
// Without LockDatabase there is no lock to lose, and this stays false.
bool DatabaseManager::IsTakenOver() const { return lock && lock->IsLost(); }
bool DatabaseManager::EnsureTables() { return ::EnsureTables(connectionString); }

void DatabaseManager::LoginWithNonceAsync(const std::string& username, const std::string& baseHash,
                                          const std::string& challengeHash,
                                          const std::string& nonce,
                                          std::function<void(LoginResult)> callback) {
  // The lambda copies the strings, because the call returns before a worker reads them.
  InBackground(
      [=, db = connectionString] {
        return LoginWithNonce(db, username, baseHash, challengeHash, nonce);
      },
      std::move(callback));
}

void DatabaseManager::RegisterAsync(const std::string& username, const std::string& email,
                                    const std::string& baseHash,
                                    std::function<void(RegisterResult)> callback) {
  InBackground(
      [=, db = connectionString] { return RegisterAccount(db, username, email, baseHash); },
      std::move(callback), registrations);
}

void DatabaseManager::ChangeUsernameAsync(int playerId, const std::string& newUsername,
                                          int cooldownDays,
                                          std::function<void(UsernameChangeResult)> callback) {
  // The deal costs nothing, but naming the player makes it wait for a load under way and puts it
  // in order with the player's saves.
  Settle(
      "Change of username", {{playerId, {}}},
      [=](Deal& deal) { return ChangeUsername(deal.db, playerId, newUsername, cooldownDays); },
      [callback = std::move(callback)](const DealResult<UsernameChangeResult>& result) {
        // Empty means the deal wasn't settled. A refusal by ChangeUsername itself arrives as a
        // value and is passed on as it is.
        callback(result.value_or(UsernameChangeResult{.error = "update_failed"}));
      });
}

void DatabaseManager::BeginStoredState(Object& player, int playerId) {
  auto& stored = player.GetOrAdd<StoredPlayer>();
  stored.playerId = playerId;
  // Until this is true, ShipOf hides the ship, so its unloaded values are never saved over the
  // stored ones, and deals wait. A number of 0 or less has nothing to load and never enters
  // `ships`, so it is never saved either.
  stored.isApplied = playerId <= 0;
  if (playerId > 0) ships[playerId] = stored;
}

void DatabaseManager::LoadAllPlayerDataAsync(int playerId,
                                             std::function<void(PlayerLoadResult)> callback) {
  // The work shares the ledger, which therefore outlives the manager if a load is still running.
  InBackground([ledger = ledger, playerId] { return ledger->Load(playerId); }, std::move(callback));
}

void DatabaseManager::FinishStoredState(Object& player, const PlayerLoadResult& loaded) {
  auto* stored = player.Get<StoredPlayer>();
  auto* purse = player.Get<Purse>();
  // After an error, or for another player's data, the object stays unapplied, so it can't
  // overwrite the row.
  if (!stored || !purse || stored->playerId != loaded.playerId || !loaded.error.empty()) return;
  // Grants made during the load reached the ledger but no purse. If the sum was 100 gold at the
  // load and is 150 now, the purse receives 50.
  const PlayerSums since = ledger->Granted(loaded.playerId) - loaded.granted;
  stored->isApplied = true;
  // Collected once: deals read and change only the parts in this list.
  stored->parts = player.GetAllBelow<SavedPart>(true);
  ships[loaded.playerId] = *stored;
  if (since != PlayerSums())
    purse->Receive(AddSaturated(0, since.gold), AddSaturated(0, since.pearls),
                   AddSaturated(0, since.exp));
}

// None while the ship is loading, gone or unknown. Callers then leave the player to the database.
StoredPlayer* DatabaseManager::ShipOf(int playerId) {
  const auto found = ships.find(playerId);
  return found != ships.end() && found->second && found->second->isApplied ? found->second.Get()
                                                                           : nullptr;
}

// Comparing the pointers rules out an older object of the same player that a newer login has
// replaced in `ships`.
StoredPlayer* DatabaseManager::TruthIn(const Object& player) {
  auto* stored = player.Get<StoredPlayer>();
  return stored && ShipOf(stored->playerId) == stored ? stored : nullptr;
}

void DatabaseManager::AddPlayerRewardAsync(int playerId, int gold, int pearls, int exp) {
  if (playerId <= 0 || (!gold && !pearls && !exp)) return;
  // The sum and the purse change together, with no snapshot between them, so Save always pairs
  // values with the matching sum. If the ship is still loading, FinishStoredState adds the amount
  // later.
  ledger->Grant(playerId, {gold, pearls, exp});
  if (auto* ship = ShipOf(playerId)) ship->Get<Purse>()->Receive(gold, pearls, exp);
}

void DatabaseManager::Count(int playerId, int64_t PlayerRecords::*record, int amount) {
  ledger->Count(playerId, record, amount);
}

// A ship that is gone doesn't count as loading, or its deals would wait forever.
bool DatabaseManager::IsAnyLoading(const OpenDeal& deal) const {
  return std::any_of(deal.pays.begin(), deal.pays.end(), [&](const auto& player) {
    const auto found = ships.find(player.first);
    return found != ships.end() && found->second && !found->second->isApplied;
  });
}

Routine DatabaseManager::BeginOnceLoaded(std::shared_ptr<OpenDeal> deal) {
  while (IsAnyLoading(*deal)) co_await NextFrame{};
  Begin(std::move(deal));
}

// Holds only what the parts concerned with these goods keep; the rest is left at its defaults.
// Good for checking and changing goods, not for a full save.
static PlayerSavePayload StateOf(const StoredPlayer& ship, const Goods& goods) {
  PlayerSavePayload player;
  for (const SavedPart* part : ship.parts)
    if (part->Keeps(goods)) part->AddTo(player);
  return player;
}

// The database tells about players without a ship.
bool DatabaseManager::CanBePaid(const OpenDeal& deal) {
  // All players are checked before Carry takes from any, so a refusal leaves nothing to give back.
  return std::all_of(deal.pays.begin(), deal.pays.end(), [this](const auto& player) {
    const auto& [playerId, goods] = player;
    const StoredPlayer* ship = ShipOf(playerId);
    return !ship || goods.AreIn(StateOf(*ship, goods));
  });
}

// Carry relies on at least one player being there, as it reads the first.
static bool IsSound(const OpenDeal& deal) {
  return !deal.pays.empty() &&
         std::none_of(deal.pays.begin(), deal.pays.end(), [](const auto& player) {
           return player.first <= 0 || player.second.IsNegative();
         });
}

// Reads the parts into a payload, changes that and hands it back to the same parts. `isGain` is
// false for a price taken and for one returned after a failure.
static void Change(StoredPlayer& ship, const Goods& goods,
                   void (Goods::*change)(PlayerState&) const, bool isGain) {
  PlayerSavePayload player = StateOf(ship, goods);
  (goods.*change)(player);
  for (SavedPart* part : ship.parts)
    if (part->Keeps(goods)) part->TakeOver(player, isGain);
}

void DatabaseManager::Begin(std::shared_ptr<OpenDeal> deal) {
  if (IsAnyLoading(*deal)) return void(Start(BeginOnceLoaded(std::move(deal))));
  if (!IsSound(*deal))
    LogWarning(deal->name, " skipped: no player, or a negative amount");
  else if (!CanBePaid(*deal))
    deal->refusal = Deal::CannotPay;
  else
    return Carry(std::move(deal));
  // A deal that isn't carried ends through the queue too, so its answer comes in a later Run and
  // never inside the caller's Settle.
  endedDeals->Push([this, deal] { End(deal); });
}

void DatabaseManager::Carry(std::shared_ptr<OpenDeal> deal) {
  for (const auto& [playerId, goods] : deal->pays) {
    StoredPlayer* ship = ShipOf(playerId);
    if (!ship) continue;
    // The order matters. With 500 gold and a price of 200, the snapshot saved first still says 500
    // and precedes the deal in the ledger. Then the deal is noted as open and the ship drops to
    // 300, so later snapshots are handed over together with the deal that explains the difference.
    Save(*ship);
    ship->openDeals.push_back(deal);
    Change(*ship, goods, &Goods::TakeFrom, false);
  }
  ledger->Add(deal);
  saves->Push(deal->pays.begin()->first);
}

void DatabaseManager::End(const std::shared_ptr<OpenDeal>& deal) {
  for (const auto& [playerId, goods] : deal->pays) {
    StoredPlayer* ship = ShipOf(playerId);
    // Only a ship that paid in Carry holds the deal. One that was loaded anew since, or whose deal
    // was refused, gets nothing here.
    if (ship && std::erase(ship->openDeals, deal))
      Change(*ship, deal->OwedTo(playerId), &Goods::AddTo, deal->isSettled);
  }
  // Whatever it holds ends now, though another thread may still hold the deal.
  if (const auto answer = std::exchange(deal->answer, {})) answer(*deal);
}

void DatabaseManager::MarkDirty(Object& player) {
  auto* ship = TruthIn(player);
  // The flag keeps a ship from being listed at each change. After a direct save it may be listed
  // twice; the first entry saves it and the second is skipped as no longer dirty.
  if (!ship || std::exchange(ship->isDirty, true)) return;
  dirty.push_back(*ship);
}

void MarkDirty(Object& player) {
  if (auto* db = player.GetWorld().FindFirst<DatabaseManager>()) db->MarkDirty(player);
}

// Ships marked later join at the back and wait for the next mark. What is left of an unfinished
// batch is counted again.
void DatabaseManager::FlushDirtyPlayers() { toSave = dirty.size(); }

void DatabaseManager::SaveDirtyPlayers() {
  // `toSave` falls with every entry removed, also a skipped one, and so never exceeds the list.
  // `saved` counts only real saves. When the queue is full, the return comes before the removal,
  // so no ship is lost.
  for (size_t saved = 0; toSave > 0 && saved < savesPerFrame; --toSave) {
    if (saves->Size() >= maxSaveQueueSize) {
      if (GetWorld().time >= nextFullWarningTime) {
        nextFullWarningTime = GetWorld().time + fullWarningInterval;
        LogWarning("Save queue full (", maxSaveQueueSize, "). Pending saves retained: ", toSave);
      }
      return;
    }
    const auto ship = dirty.front();
    dirty.pop_front();
    if (!ship || !ship->isDirty) continue;  // gone or saved directly meanwhile
    Save(*ship);
    ++saved;
  }
}

void DatabaseManager::Save(StoredPlayer& ship) {
  ship.isDirty = false;
  // The sum of grants is read at the same moment as the values. The open deals go along because
  // their price has already left these values, while their outcome isn't in them yet.
  auto snapshot = TakeSnapshot(ship, ledger->Granted(ship.playerId));
  if (!snapshot) return;
  ledger->Add(std::move(snapshot), ship.openDeals);
  saves->Push(ship.playerId);
}

void DatabaseManager::SaveAllPlayerDataDirect(Object& player) {
  if (auto* ship = TruthIn(player)) Save(*ship);
}

void DatabaseManager::SaveAllPlayerData(Object& player) {
  if (isShuttingDown) SaveAllPlayerDataDirect(player);
}

// Save the ship before this: afterwards TruthIn no longer knows it, and saving or marking it does
// nothing.
void DatabaseManager::RemoveFromCache(int playerId) { ships.erase(playerId); }

void DatabaseManager::SaveInOrder(int playerId, const char* name,
                                  std::function<void(DatabaseConnection&)> save) {
  if (playerId <= 0) return;
  // A deal without goods or answer that skips Begin: it neither waits for a load nor saves the
  // ship first, but keeps its place among the player's other writes.
  ledger->Add(std::make_shared<OpenDeal>(name, std::map<int, Goods>{{playerId, {}}},
                                         [save = std::move(save)](Deal& deal) { save(deal.db); }));
  saves->Push(playerId);
}

static std::string MapOrFirst(const std::string& mapId) { return mapId.empty() ? "1-1" : mapId; }

void DatabaseManager::SaveMapPosition(int playerId, const std::string& mapId, float posX,
                                      float posY) {
  SaveInOrder(playerId, "SaveMapPosition", [=, map = MapOrFirst(mapId)](DatabaseConnection& db) {
    db.Execute("UPDATE player_data SET map_id=@m, pos_x=@x, pos_y=@y WHERE player_id=@id",
               {{"m", map}, {"x", posX}, {"y", posY}, {"id", playerId}});
  });
}

void DatabaseManager::SaveEliteData(int playerId, const std::vector<int>& ownedElites,
                                    int equippedElite, int elitePoints, int wornElite) {
  SaveInOrder(playerId, "SaveEliteData", [=](DatabaseConnection& db) {
    db.Execute(
        "UPDATE player_data SET equipped_elite=@e, elite_points=@ep, worn_elite=@w "
        "WHERE player_id=@id",
        {{"e", equippedElite}, {"ep", elitePoints}, {"w", wornElite}, {"id", playerId}});
    WriteElites(db, playerId, ownedElites);
  });
}

void DatabaseManager::SaveTropicalReturnState(int playerId, bool isInside,
                                              const MapPlace& previous) {
  SaveInOrder(playerId, "SaveTropicalReturnState", [=](DatabaseConnection& db) {
    // The player may have no row here yet, and an UPDATE would then change nothing.
    Upsert(db, "player_tropical_state",
           DatabaseParameters{{"player_id", playerId},
                              {"is_inside", isInside},
                              {"previous_map_id", MapOrFirst(previous.mapId)},
                              {"previous_pos_x", previous.position.x},
                              {"previous_pos_y", previous.position.y}});
  });
}

void DatabaseManager::ClearTropicalReturnState(int playerId) {
  SaveTropicalReturnState(playerId, false, {});
}

size_t DatabaseManager::FlushAllCacheToMySQL() {
  // Takes all at once, without the limits per frame and of the queue. `toSave` counted entries of
  // the list just emptied, so it returns to 0.
  for (const auto& ship : std::exchange(dirty, {}))
    if (ship && ship->isDirty) Save(*ship);
  toSave = 0;
  return Flush();
}

size_t DatabaseManager::Flush() {
  // Once another server has taken over, nothing may be stored any more, so the queue can ask for
  // that while it flushes.
  return saves->Flush([this] { return IsTakenOver(); });
}

void DatabaseManager::PrintSaveSummary() {
  // At least a second, so that a setting of 0 doesn't print in every frame. Of 12 listed ships
  // with 5 in the current batch, it shows pending=5 and dirty=7.
  const float interval = std::max(1.f, saveSummaryIntervalSeconds);
  nextSummaryTime = GetWorld().time + interval;
  const auto counts = saves->TakeCounts();
  PrintLine(Concat("[DB SAVE] ", FormatFixed(interval, 0), "s ok=", counts.ok, " retry=",
                   counts.retry, " transient=", counts.transientRetry, " fail=", counts.fail,
                   " queue=", saves->Size(), "/", maxSaveQueueSize, " pending=", toSave,
                   " dirty=", dirty.size() - toSave, " cache=", ledger->CountOpen()));
}
