#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/action_queue.h"
#include "engine/component.h"
#include "engine/log.h"
#include "engine/worker_pool.h"
#include "persistence/accounts.h"
#include "persistence/deal.h"
#include "persistence/player_load.h"
#include "persistence/player_snapshot.h"

class DatabaseLock;
class PlayerLedger;
class SaveQueue;

// The server's door to its database: accounts, players' stored states and grants. What it does
// takes place on other threads; the main thread only takes snapshots and receives results. Use it
// on the main thread.
//
// While a player has a ship in the world, also an offline one, the ship's values are the truth and
// reach the database behind it.
class DatabaseManager : public Component {
 public:
  DatabaseManager();
  ~DatabaseManager() override;

  // From GAME_DB_CONNECTION, else from the file that GAME_DB_CONFIG_PATH names.
  static std::optional<std::string> TryGetServerConnectionString();
  const std::string& ConnectionString() const { return connectionString; }

  // Runs `work` on another thread, where it may wait for the database, and hands its result to
  // `deliver` on the main thread. Work holds copies, never objects, and doesn't throw. A pool of
  // one thread does it in the order asked for.
  template <class Work, class Deliver>
  void InBackground(Work work, Deliver deliver, WorkerPool& pool = Workers()) {
    pool.Run([mainThread = mainThread, work = std::move(work), deliver = std::move(deliver)] {
      mainThread->Push([deliver, result = work()]() mutable { deliver(std::move(result)); });
    });
  }

  // Lets `ask` use the database on another thread and hands what it returns to `deliver`: an
  // optional, which is empty after an error. That is logged behind `failure`; of a database that is
  // away SaveQueue tells. Of an `ask` that returns nothing, `deliver` hears whether it succeeded.
  //
  //   database->Ask("Top list error: ",
  //                 [](DatabaseConnection& db) { return db.Select("SELECT ..."); },
  //                 [=](std::optional<std::vector<DatabaseRow>> rows) { ... });
  template <class Work, class Deliver>
  void Ask(std::string failure, Work ask, Deliver deliver, WorkerPool& pool = Workers()) {
    InBackground(
        [failure = std::move(failure), ask = std::move(ask), connectionString = connectionString] {
          return AnswerTo(ask, connectionString, failure);
        },
        std::move(deliver), pool);
  }

  // What must happen whole or not at all: persistence/deal.h tells how.
  template <class Work, class Deliver>
  void Settle(std::string name, std::map<int, Goods> players, Work work, Deliver deliver) {
    using Value = std::invoke_result_t<Work, Deal&>;
    using Result = DealResult<std::conditional_t<std::is_void_v<Value>, std::monostate, Value>>;
    const auto result = std::make_shared<Result>();
    auto deal = std::make_shared<OpenDeal>(std::move(name), std::move(players));
    deal->work = [result, work = std::move(work)](Deal& deal) {
      if constexpr (std::is_void_v<Value>)
        work(deal), result->emplace();
      else
        result->emplace(work(deal));
    };
    deal->answer = [result, deliver = std::move(deliver)](const OpenDeal& deal) {
      if (!deal.isSettled) result->reset();
      result->refusal = deal.refusal;
      deliver(std::move(*result));
    };
    Begin(std::move(deal));
  }

  // Waits; for the start of the server. The lock keeps other servers away from this database, as
  // long as the manager lives; it throws when another one is here already.
  void LockDatabase();
  bool IsTakenOver() const;  // another server has taken the lock: this one stores nothing any more
  bool EnsureTables();       // false: nobody may log in yet

  void LoginWithNonceAsync(const std::string& username, const std::string& baseHash,
                           const std::string& challengeHash, const std::string& nonce,
                           std::function<void(LoginResult)> callback);
  void RegisterAsync(const std::string& username, const std::string& email,
                     const std::string& baseHash, std::function<void(RegisterResult)> callback);
  // A change whose COMMIT gets no answer is looked up: the callback hears what has happened.
  void ChangeUsernameAsync(int playerId, const std::string& newUsername, int cooldownDays,
                           std::function<void(UsernameChangeResult)> callback);

  // A login takes three steps: the object becomes the player's, the stored state is read, and once
  // every part of it is applied the object becomes the truth, with what was granted since added.
  void BeginStoredState(Object& player, int playerId);
  void LoadAllPlayerDataAsync(int playerId, std::function<void(PlayerLoadResult)> callback);
  void FinishStoredState(Object& player, const PlayerLoadResult& loaded);

  // The one way to give a player gold, pearls or experience for good, whether online, sailing
  // offline or gone. It pays the ship's purse too, so nobody else may add the same amount to
  // PlayerCurrency. The row holds it a quarter of a second later.
  void AddPlayerRewardAsync(int playerId, int gold, int pearls, int exp);

  // Adds to what the hall of fame counts, a moment later: see rankings/player_records.h.
  void Count(int playerId, int64_t PlayerRecords::*record, int amount);

  void MarkDirty(Object& player);  // the free function of that name calls it
  // Saves the player as it is now. Call it before the ship leaves the world.
  void SaveAllPlayerDataDirect(Object& player);
  // The same during the shutdown; before, MarkDirty is enough and this does nothing.
  void SaveAllPlayerData(Object& player);
  // The ship is about to leave the world: from here on grants go to the stored row alone.
  void RemoveFromCache(int playerId);

  // Single values that are written at once, in the order asked for.
  void SaveMapPosition(int playerId, const std::string& mapId, float posX, float posY);
  void SaveEliteData(int playerId, const std::vector<int>& ownedElites, int equippedElite,
                     int elitePoints, int wornElite);
  void SaveTropicalReturnState(int playerId, bool isInside, const MapPlace& previous);
  void ClearTropicalReturnState(int playerId);

  // The shutdown: begin, save every ship, flush. After the flush everything is in the database, or
  // it says how many players are not.
  void BeginShutdown() { isShuttingDown = true; }
  bool IsShuttingDown() const { return isShuttingDown; }
  void FlushDirtyPlayers();  // their saves begin now instead of at the next 15-second mark
  size_t FlushAllCacheToMySQL();

  bool logSaveSummaryToConsole = false;
  float saveSummaryIntervalSeconds = 10;

  static constexpr int lateNumber = 1'000'000;  // snapshots see what everybody else did in a frame

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnLateUpdate() override;
  void OnDestroy() override;

 private:
  template <class Work>
  static auto AnswerTo(const Work& ask, const std::string& connectionString,
                       const std::string& failure) {
    using Answer = std::invoke_result_t<Work, DatabaseConnection&>;
    std::conditional_t<std::is_void_v<Answer>, bool, std::optional<Answer>> answer{};
    try {
      DatabaseConnection db(connectionString);
      if constexpr (std::is_void_v<Answer>)
        ask(db), answer = true;
      else
        answer = ask(db);
    } catch (const std::exception& error) {
      const auto* databaseError = dynamic_cast<const DatabaseError*>(&error);
      if (!databaseError || databaseError->number != DatabaseError::Unreachable)
        LogError(failure, error.what());
    }
    return answer;
  }

  void Begin(std::shared_ptr<OpenDeal> deal);
  Routine BeginOnceLoaded(std::shared_ptr<OpenDeal> deal);
  bool IsAnyLoading(const OpenDeal& deal) const;
  bool CanBePaid(const OpenDeal& deal);
  void Carry(std::shared_ptr<OpenDeal> deal);  // takes the payment and hands it to the ledger
  void End(const std::shared_ptr<OpenDeal>& deal);
  void Run(ActionQueue& actions, int most);

  StoredPlayer* ShipOf(int playerId);
  StoredPlayer* TruthIn(const Object& player);  // none if the object isn't its player's truth
  void Save(StoredPlayer& ship);
  void SaveInOrder(int playerId, const char* name, std::function<void(DatabaseConnection&)> save);
  void SaveDirtyPlayers();
  size_t Flush();
  void PrintSaveSummary();

  std::string connectionString;
  std::unique_ptr<DatabaseLock> lock;
  WorkerPool registrations{1};  // however many there are, a login waits for one hash at most
  std::shared_ptr<ActionQueue> mainThread = std::make_shared<ActionQueue>();
  std::shared_ptr<ActionQueue> endedDeals = std::make_shared<ActionQueue>();
  std::shared_ptr<PlayerLedger> ledger;
  std::unique_ptr<SaveQueue> saves;
  // Of players whose truth is in memory, or will be as soon as it is loaded.
  std::unordered_map<int, Ref<StoredPlayer>> ships;
  std::deque<Ref<StoredPlayer>> dirty;
  size_t toSave = 0;  // this many of them, from the front
  double nextSaveTime = 0, nextSummaryTime = 0, nextFullWarningTime = 0;
  bool isShuttingDown = false;
};
