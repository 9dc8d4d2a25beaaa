#pragma once
#include <thread>

#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "persistence/test_database.h"
#include "player/loaded_player.h"
#include "world/sea_test.h"

// A run of the server on which one player logs in and another one looks on. At its end the server
// shuts down.
struct PlayerSession {
  static constexpr int playerId = 7;

  PlayerSession() {
    db.BeginStoredState(ship, playerId);
    ship.Get<ShipRouteMove>()->SetPlayerInfo("Anne", playerId);
    std::optional<PlayerLoadResult> stored;
    db.LoadAllPlayerDataAsync(playerId, [&](PlayerLoadResult result) { stored = result; });
    while (!stored) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      sea.Step();
    }
    ApplyLoadedPlayerData(ship, *stored);
    db.FinishStoredState(ship, *stored);
    sea.StepFor(0.2);
  }
  ~PlayerSession() {
    db.BeginShutdown();
    db.SaveAllPlayerData(ship);
    db.FlushAllCacheToMySQL();
  }

  // On the server, on the player's own client and on the other one.
  template <class T>
  T& Part() {
    return *ship.Get<T>();
  }
  template <class T>
  const T& Own() {
    return *sea.OwnShip(client).Get<T>();
  }
  template <class T>
  const T& Foreign() {
    return *sea.ShipSeenBy(other, client)->Get<T>();
  }

  Sea sea;
  DatabaseManager& db = sea.server.Create("DatabaseManager").Add<DatabaseManager>();
  World &client = sea.Join(), &other = sea.Join();
  Object& ship = sea.ServerShip(client).GetObject();
};

class StoredPlayerTest : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    if (!IsSkipped()) EnsureTables(connectionString);
  }
};
