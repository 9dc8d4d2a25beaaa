/*
 * Runs the database manager in a world of bare test ships, so players can be stored and loaded
 * without the rest of the game. A login takes NewShip, Load and Apply in that order: stored state
 * is begun, the row arrives by callback while frames are stepped, and the ship gets its values
 * before the stored state is finished.
 */
#pragma once
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "persistence/test_database.h"

// The least that the database needs of a ship.
struct TestShip : Component, SavedPart, Purse {
  int gold = 0, pearls = 0, exp = 0;
  void AddTo(PlayerSavePayload& player) const override {
    player.gold = gold;
    player.pearls = pearls;
    player.exp = exp;
  }
  bool Keeps(const Goods&) const override { return true; }
  void TakeOver(const PlayerState& player, bool) override {
    gold = player.gold;
    pearls = player.pearls;
    exp = player.exp;
  }
  void Receive(int moreGold, int morePearls, int moreExp) override {
    gold += moreGold;
    pearls += morePearls;
    exp += moreExp;
  }
};

// A server that does nothing but store players.
struct SavingServer {
  // World and scope already exist here, because members are built before this body runs. The
  // variable is set before the manager is added, so that the manager can find it.
  explicit SavingServer(const std::string& connectionString) {
    setenv("GAME_DB_CONNECTION", connectionString.c_str(), true);
    db = &world.Create("DatabaseManager").Add<DatabaseManager>();
  }

  void Frame() { world.Step(0.016); }
  // As a default argument, the location is that of the caller, so a wait in vain names the line
  // that waited.
  void WaitUntil(auto&& condition, std::source_location line = std::source_location::current()) {
    StepUntil(condition, line, [this] { Frame(); });
  }

  TestShip& NewShip(int playerId) {
    auto& ship = world.Create("Ship").Add<TestShip>();
    db->BeginStoredState(ship.GetObject(), playerId);
    return ship;
  }
  PlayerLoadResult Load(int playerId) {
    std::optional<PlayerLoadResult> loaded;
    db->LoadAllPlayerDataAsync(playerId, [&](PlayerLoadResult result) { loaded = result; });
    WaitUntil([&] { return loaded.has_value(); });
    return *loaded;
  }
  void Apply(TestShip& ship, const PlayerLoadResult& loaded) {
    ship.gold = loaded.gold;
    ship.pearls = loaded.pearls;
    ship.exp = loaded.exp;
    db->FinishStoredState(ship.GetObject(), loaded);
  }
  TestShip& LogIn(int playerId) {
    auto& ship = NewShip(playerId);
    Apply(ship, Load(playerId));
    return ship;
  }

  World world;
  WorldScope scope{world};
  DatabaseManager* db;
};

class SavedPlayersTest : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    // A skip returns only from the base SetUp, so it has to be asked for here; connectionString is
    // still empty then.
    if (!IsSkipped()) EnsureTables(connectionString);
  }
  // Gives -1 for a player without a row, to tell that from a stored 0.
  int StoredGold(int playerId) {
    return DatabaseConnection(connectionString)
        .SelectValue<int>("SELECT gold FROM player_data WHERE player_id=@id", {{"id", playerId}})
        .value_or(-1);
  }
};
