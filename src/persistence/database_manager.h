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
#include "engine/worker_pool.h"
#include "persistence/accounts.h"
#include "persistence/player_load.h"
#include "persistence/player_snapshot.h"

class DatabaseConnection;
class PlayerLedger;
class SaveQueue;

// The server's door to its database: accounts, players' stored states and grants. What it does
// takes place on other threads; the main thread only takes snapshots and receives results. Use it
// on the main thread.
//
// While a player has a ship in the world, also an offline one, the ship's values are the truth and
// reach the database behind it. Who changes something that lasts calls MarkDirty.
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

  void EnsureTables();  // waits; for the start of the server

  void LoginWithNonceAsync(const std::string& username, const std::string& baseHash,
                           const std::string& challengeHash, const std::string& nonce,
                           std::function<void(LoginResult)> callback);
  void RegisterAsync(const std::string& username, const std::string& email,
                     const std::string& baseHash, std::function<void(RegisterResult)> callback);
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

  // The player is saved within the next 15 seconds, as it is then.
  void MarkDirty(Object& player);
  void MarkDirty(int playerId);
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
  void SaveTropicalReturnState(int playerId, bool isInside, const std::string& previousMapId,
                               float previousPosX, float previousPosY);
  void ClearTropicalReturnState(int playerId);

  struct TropicalReturnState {
    bool isInside = false;
    std::string previousMapId = "1-1";
    float previousPosX = 0, previousPosY = 0;
  };
  // Waits for the database. None without a row or when it can't be read.
  std::optional<TropicalReturnState> TryLoadTropicalReturnState(int playerId);

  // The shutdown: begin, save every ship, flush. After the flush everything is in the database.
  void BeginShutdown() { isShuttingDown = true; }
  bool IsShuttingDown() const { return isShuttingDown; }
  void FlushDirtyPlayers();  // their saves begin now instead of at the next 15-second mark
  void FlushAllCacheToMySQL();

  bool logSaveSummaryToConsole = false;
  float saveSummaryIntervalSeconds = 10;

  static constexpr int lateNumber = 1'000'000;  // snapshots see what everybody else did in a frame

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnLateUpdate() override;
  void OnDestroy() override;

 private:
  StoredPlayer* ShipOf(int playerId);
  StoredPlayer* TruthIn(const Object& player);  // none if the object isn't its player's truth
  void Save(StoredPlayer& ship);
  void SaveInOrder(int playerId, const char* name, std::function<void(DatabaseConnection&)> save);
  void SaveDirtyPlayers();
  void PrintSaveSummary();

  std::string connectionString;
  std::shared_ptr<ActionQueue> mainThread = std::make_shared<ActionQueue>();
  std::shared_ptr<PlayerLedger> ledger;
  std::unique_ptr<SaveQueue> saves;
  std::unordered_map<int, Ref<StoredPlayer>> ships;  // of players whose truth is in memory
  std::deque<Ref<StoredPlayer>> dirty;
  size_t toSave = 0;  // this many of them, from the front
  double nextSaveTime = 0, nextSummaryTime = 0, nextFullWarningTime = 0;
  bool isShuttingDown = false;
};
