/*
 * Tests how player states and granted rewards get into the database and back. Some tests use a
 * PlayerLedger directly: Add and Grant hand in snapshots and rewards, Write and WriteGrants store
 * them, and Load writes what is due before it reads. Others drive a SavingServer with ships and
 * frames through logins, an outage, a shutdown and a kill. The check that returns is a sum: the
 * stored gold must be that of the newest snapshot plus every later grant, counted once.
 */
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/clock.h"
#include "engine/log.h"
#include "persistence/database_line.h"
#include "persistence/full_player.h"
#include "persistence/player_ledger.h"
#include "persistence/saving_server.h"

using namespace std::chrono_literals;

using PlayerSaves = SavedPlayersTest;

// The version orders the snapshots of one player; of two, the higher one has to stay, in whatever
// order they are added.
static std::shared_ptr<PlayerSavePayload> Snapshot(int playerId, uint64_t version, int gold = 0) {
  auto player = std::make_shared<PlayerSavePayload>();
  player->playerId = playerId;
  player->version = version;
  player->gold = gold;
  return player;
}

TEST_F(PlayerSaves, EverythingSavedIsLoadedAgain) {
  // The number is below a hundred because the early pirate badge is loaded only for the first
  // hundred players, and it would seem lost for a later one.
  auto player = Snapshot(57, 1);
  // Assigns the PlayerState part alone, so the player's number and version stay.
  static_cast<PlayerState&>(*player) = FullPlayer();
  PlayerLedger ledger(connectionString);
  ledger.Add(player);
  ledger.Write(57);
  const auto loaded = ledger.Load(57);
  EXPECT_EQ(loaded.error, "");
  ExpectSame(loaded, *player);

  auto later = std::make_shared<PlayerSavePayload>(*player);
  later->version = 2;
  later->mapId = later->selectedAmmo = later->selectedHarpoon = "";
  // Entries with the same name are added up and stop at the largest int, here INT32_MAX + 3.
  // Counts of zero or less are not stored, so only one entry of the four comes back.
  later->activeItems = {{"a", INT32_MAX}, {"a", 3}, {"z", 0}, {"y", -1}};
  later->rocketItems = {};
  later->ownedElites = {66};
  later->questData = {};
  later->earlyPirateBadgeVisible = false;
  ledger.Add(later);
  const auto again = ledger.Load(57);  // writes what is due first
  EXPECT_EQ(again.activeItems, (std::vector<InventoryItemData>{{"a", INT32_MAX}}));
  EXPECT_TRUE(again.rocketItems.empty() && again.questData.empty());
  EXPECT_EQ(again.ownedElites, std::vector<int32_t>{66});
  EXPECT_FALSE(again.earlyPirateBadgeVisible);
  // Lists are replaced as a whole, but these three texts keep what the first snapshot stored.
  EXPECT_EQ(again.mapId, player->mapId);
  EXPECT_EQ(again.selectedAmmo, player->selectedAmmo);
  EXPECT_EQ(again.selectedHarpoon, player->selectedHarpoon);
}

TEST_F(PlayerSaves, LoadingToleratesOldTablesButNoLostValues) {
  DatabaseConnection db(connectionString);
  EXPECT_EQ(static_cast<const PlayerState&>(PlayerLedger(connectionString).Load(101)),
            PlayerState())
      << "a new player";
  // An older table may lack a column, or a whole table may be missing; the player still loads and
  // the members concerned keep their defaults. A NULL in pirate_count is tolerated as well.
  db.Execute(
      "ALTER TABLE player_data DROP COLUMN premium_until, MODIFY pirate_count INT NULL, "
      "MODIFY hp INT NULL");
  db.Execute("DROP TABLE quest_progress");
  db.Execute(
      "UPDATE player_data SET gold=1, pirate_count=NULL, bp_medal_visible=0, "
      "early_pirate_badge_visible=1");
  auto old = PlayerLedger(connectionString).Load(101);
  EXPECT_EQ(old.error, "");
  EXPECT_EQ(old.gold, 1);
  EXPECT_FALSE(old.bpMedalVisible);
  EXPECT_FALSE(old.earlyPirateBadgeVisible) << "only for the first hundred";
  db.Execute("UPDATE player_data SET player_id=57");
  EXPECT_TRUE(PlayerLedger(connectionString).Load(57).earlyPirateBadgeVisible);
  // A NULL in hp is different: it is reported in error, as is a server out of reach, so that
  // nobody takes the defaults for the player's real state.
  db.Execute("UPDATE player_data SET hp=NULL");
  EXPECT_NE(PlayerLedger(connectionString).Load(57).error, "");
  EXPECT_NE(PlayerLedger("Server=127.0.0.1;Port=1").Load(57).error, "");
}

TEST_F(PlayerSaves, WhatAColumnRefusesHoldsBackNothingElse) {
  DatabaseConnection(connectionString)
      .Execute("ALTER TABLE player_data MODIFY elite_points TINYINT NOT NULL DEFAULT 1");
  auto player = Snapshot(1, 1, 5);
  // A TINYINT ends at 127, so 300 is refused and the column keeps its default of 1. Gold and hp of
  // the same snapshot arrive, hence 5 + 6 + 1.
  player->elitePoints = 300;
  player->hp = 6;
  // An id of 65 characters is too long and \xff is no valid UTF-8. Each is left out by itself,
  // while its neighbours before and after it are stored.
  player->ammoItems = {{"a", 1}, {std::string(65, 'x'), 2}, {"b", 3}};
  player->questData = {{"quest", 1}, {"\xff", 2}};
  PlayerLedger ledger(connectionString);
  ledger.Add(player);
  LogCapture log;
  const auto loaded = ledger.Load(1);
  EXPECT_EQ(loaded.error, "");
  EXPECT_EQ(loaded.gold + loaded.hp + loaded.elitePoints, 5 + 6 + 1);
  EXPECT_EQ(loaded.ammoItems, (std::vector<InventoryItemData>{{"a", 1}, {"b", 3}}));
  EXPECT_EQ(loaded.questData, (std::vector<QuestSaveData>{{"quest", 1}}));
  for (const char* column : {"elite_points", "item_id", "quest_id"})
    EXPECT_TRUE(log.Contains(column)) << column;
  // One line for each refused value, and no more.
  EXPECT_EQ(log.Lines().size(), 3u);
}

TEST_F(PlayerSaves, TheNewerOfTwoSnapshotsStays) {
  PlayerLedger ledger(connectionString);
  for (int round = 1; round <= 200; ++round) {
    // Both threads spin until the other one is there, so that they really compete.
    std::atomic<int> ready = 0;
    const auto work = [&](uint64_t version) {
      ++ready;
      while (ready < 2) {
      }
      // The delay runs from 0 to 1.9 ms over the rounds, to let the two overlap at different
      // points. In round 3 versions 5 and 6 meet, and 6 gold must remain.
      if (version % 2)
        std::this_thread::sleep_for(round % 20 * 100us);  // the older one comes later
      ledger.Add(Snapshot(1, version, int(version)));
      ledger.Write(1);
    };
    std::thread older(work, 2 * round - 1), newer(work, 2 * round);
    older.join();
    newer.join();
    ASSERT_EQ(StoredGold(1), 2 * round);
  }
}

TEST_F(PlayerSaves, GrantsAndSavesOfOnePlayerAddUpToThePiece) {
  SavingServer server(connectionString);
  auto& ship = server.LogIn(1);
  const int before = ship.gold;
  int granted = 0, spent = 0;
  for (const Stopwatch watch; watch.Seconds() < 3;) {
    server.db->AddPlayerRewardAsync(1, 10, 1, 2);
    granted += 10;
    // Every seventh grant is followed by spending, so snapshots go down as well as up and a grant
    // counted twice or lost cannot hide behind them.
    if (granted % 70 == 0) {
      ship.gold -= 3;
      spent += 3;
    }
    server.db->SaveAllPlayerDataDirect(ship.GetObject());
    server.Frame();
    std::this_thread::sleep_for(10ms);
  }
  EXPECT_EQ(ship.gold, before + granted - spent);
  // The last save belongs between the start of the shutdown and the flush, which stores what has
  // been handed in by then.
  server.db->BeginShutdown();
  server.db->SaveAllPlayerData(ship.GetObject());
  server.db->FlushAllCacheToMySQL();
  EXPECT_EQ(StoredGold(1), ship.gold);
}

TEST_F(PlayerSaves, GrantsFindThePlayerWhereverItIs) {
  SavingServer server(connectionString);
  auto& db = *server.db;
  const int start = server.Load(1).gold;
  // There is no ship to take it, so it must show in the next load.
  db.AddPlayerRewardAsync(1, 1, 0, 0);  // not logged in

  auto& ship = server.NewShip(1);
  const auto loaded = server.Load(1);
  EXPECT_EQ(loaded.gold, start + 1);
  ship.gold = loaded.gold;
  // The state was loaded before this grant and the ship is not finished, so the grant is kept
  // aside. FinishStoredState adds it: 1 + 20 = 21 above the start.
  db.AddPlayerRewardAsync(1, 20, 0, 0);  // its state is being applied
  EXPECT_FALSE(HasItsStoredState(ship.GetObject()));
  EXPECT_EQ(ship.gold, start + 1);
  db.SaveAllPlayerDataDirect(ship.GetObject());  // half a player is never saved
  db.FinishStoredState(ship.GetObject(), loaded);
  EXPECT_TRUE(HasItsStoredState(ship.GetObject()));
  EXPECT_EQ(ship.gold, start + 21);

  db.AddPlayerRewardAsync(1, 300, 0, 0);
  // With the state complete, a grant reaches the ship at once.
  EXPECT_EQ(ship.gold, start + 321);
  server.WaitUntil([&] { return StoredGold(1) == start + 321; });  // no save was asked for

  db.SaveAllPlayerDataDirect(ship.GetObject());
  db.RemoveFromCache(1);
  server.world.Destroy(&ship.GetObject());
  // The ship is gone and its last save may still be under way. The next login has to see both: 1 +
  // 20 + 300 + 4000 = 4321.
  db.AddPlayerRewardAsync(1, 4000, 0, 0);
  EXPECT_EQ(server.LogIn(1).gold, start + 4321);
  db.FlushAllCacheToMySQL();
  EXPECT_EQ(StoredGold(1), start + 4321);
}

TEST_F(PlayerSaves, AFullPurseBlocksNobody) {
  PlayerLedger ledger(connectionString);
  // Only 5 more fit, so a grant of 10 stops at the largest int. It is written together with the
  // grant for player 2, who must get his 10 and a row all the same.
  ledger.Add(Snapshot(1, 1, INT32_MAX - 5));
  ledger.Write(1);
  ledger.Grant(1, {10, 0, 0});
  ledger.Grant(2, {10, 0, 0});  // without a row
  ledger.WriteGrants();
  EXPECT_EQ(StoredGold(1), INT32_MAX);
  EXPECT_EQ(StoredGold(2), 10);
}

TEST_F(PlayerSaves, SideSavesAndSnapshotsKeepTheirOrder) {
  SavingServer server(connectionString);
  auto& ship = server.LogIn(1);
  const auto map = [&] { return server.Load(1).mapId; };
  // This snapshot still has the old map. The position saved after it must win, although both may
  // wait to be written.
  server.db->SaveAllPlayerDataDirect(ship.GetObject());
  server.db->SaveMapPosition(1, "3-1", 1, 2);
  EXPECT_EQ(map(), "3-1");
  server.db->SaveTropicalReturnState(1, true, {"2-2", {3, 4}});
  // Saving and clearing in direct succession must not be swapped, or the return state would stay.
  server.db->ClearTropicalReturnState(1);
  EXPECT_FALSE(server.Load(1).beforeEvent);
  server.db->SaveTropicalReturnState(1, true, {"", {5, 6}});
  const auto previous = server.Load(1).beforeEvent;
  ASSERT_TRUE(previous);
  EXPECT_EQ(previous->mapId, "1-1");
  EXPECT_EQ(previous->position, Vec2(5, 6));
}

// Nobody knows whether the last sum landed, yet it must be there exactly once.
TEST_F(PlayerSaves, ACommitWithoutAnAnswerIsNeitherLostNorRepeated) {
  DatabaseLine line(connectionString);
  PlayerLedger ledger(line.connectionString);
  ledger.Add(Snapshot(1, 1, 100));
  ledger.Write(1);
  int gold = 100;
  uint64_t version = 1;
  for (const auto loss : {DatabaseLine::Loss::Commit, DatabaseLine::Loss::AnswerToCommit}) {
    ledger.Grant(1, {10, 0, 0});
    line.next = loss;
    // It throws for both losses, so the caller cannot tell whether the 10 were stored.
    EXPECT_THROW(ledger.WriteGrants(), DatabaseError);
    // A further grant joins the doubtful one. The next write must bring the row to exactly 15
    // more, whether it repeats the 10 or not.
    ledger.Grant(1, {5, 0, 0});
    ledger.WriteGrants();
    EXPECT_EQ(StoredGold(1), gold += 15);

    ++version;
    auto snapshot = Snapshot(1, version, gold = int(version) * 1000);
    // Notes which grants the snapshot's gold already contains, so that they are not added to it
    // again. The 7 comes after this and has to be added.
    snapshot->granted = ledger.Granted(1);
    ledger.Add(snapshot);
    ledger.Grant(1, {7, 0, 0});
    line.next = loss;
    EXPECT_THROW(ledger.Write(1), DatabaseError);
    ledger.WriteGrants();
    // In between, the 7 may or may not be there, and the row may still be the older one, but
    // nothing may count twice. After both writes the first pass ends at 2000 + 7, the second at
    // 3000 + 7.
    EXPECT_LE(StoredGold(1), gold + 7);
    ledger.Write(1);
    ledger.WriteGrants();
    EXPECT_EQ(StoredGold(1), gold += 7);
  }
}

TEST_F(PlayerSaves, AnOutageCostsNeitherValuesNorFrames) {
  DatabaseLine line(connectionString);
  SavingServer server(line.connectionString);
  std::vector<TestShip*> ships;
  for (int id = 1; id <= 40; ++id) ships.push_back(&server.LogIn(id));
  LogCapture log;
  // The slowest frame is what counts, as an average would hide a single one that waited.
  double longestFrame = 0;
  for (const Stopwatch watch; watch.Seconds() < 4;) {
    // The line holds for one second and is cut for the other three, while all 40 go on earning and
    // saving.
    line.isCut = watch.Seconds() > 1;
    const Stopwatch frame;
    for (int id = 1; id <= 40; ++id) {
      server.db->AddPlayerRewardAsync(id, 1, 0, 0);
      server.db->SaveAllPlayerDataDirect(ships[size_t(id - 1)]->GetObject());
    }
    server.Frame();
    longestFrame = std::max(longestFrame, frame.Milliseconds());
    std::this_thread::sleep_for(10ms);
  }
  EXPECT_LT(longestFrame, 100);  // a wait for the database would take seconds
  std::thread repair([&] {
    std::this_thread::sleep_for(2s);
    line.isCut = false;
  });
  server.db->FlushAllCacheToMySQL();  // the shutdown waits for the database to come back
  repair.join();
  for (int id = 1; id <= 40; ++id) EXPECT_EQ(StoredGold(id), ships[size_t(id - 1)]->gold);
  server.WaitUntil([&] { return log.Contains("everything is saved"); });
  EXPECT_EQ(log.Lines().size(), 2u) << "one when it went, one now";
}

// The program that the next test kills. It tells after every grant what was granted in all.
TEST(PlayerSavesProcess, DISABLED_GrantsUntilKilled) {
  SavingServer server(std::getenv("GAME_DB_CONNECTION"));
  auto& ship = server.LogIn(1);
  for (int frame = 0;; ++frame) {
    server.db->AddPlayerRewardAsync(1, 10, 0, 0);
    if (frame % 100 == 0) server.db->SaveAllPlayerDataDirect(ship.GetObject());
    server.Frame();
    const auto line = Concat(UtcMilliseconds(), " ", ship.gold, "\n");
    // Goes past the buffers of the C++ streams, so the line is in the report when the call returns
    // and survives a kill right after it.
    if (write(STDERR_FILENO, line.data(), line.size()) < 0) return;
    std::this_thread::sleep_for(10ms);
  }
}

TEST_F(PlayerSaves, AKilledServerLosesLessThanAThirdOfASecond) {
  const auto report = testing::TempDir() + "granted_" + std::to_string(getpid());
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  // Truncated at each start, so a round reads the lines of its own process only. An empty report
  // then means that the process has not granted anything yet.
  posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, report.c_str(),
                                   O_WRONLY | O_CREAT | O_TRUNC, 0600);
  posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  // The filter picks the one test meant for this, which runs only if disabled tests are allowed
  // too.
  std::string arguments[] = {"tests", "--gtest_filter=*GrantsUntilKilled",
                             "--gtest_also_run_disabled_tests"};
  char* argv[] = {arguments[0].data(), arguments[1].data(), arguments[2].data(), nullptr};
  for (int round = 0; round < 3; ++round) {
    pid_t process;
    // Starts this same test program once more and hands on the environment, from which it takes
    // its connection string. The loop below gives it up to a minute for its first line.
    ASSERT_EQ(posix_spawn(&process, "/proc/self/exe", &actions, nullptr, argv, environ), 0);
    for (int i = 0; i < 600 && std::filesystem::is_empty(report); ++i)
      std::this_thread::sleep_for(100ms);
    // The waits of 1.00, 1.07 and 1.14 s let the kill fall at different moments between two
    // writes.
    std::this_thread::sleep_for(1s + round * 70ms);
    const int64_t killedAt = UtcMilliseconds();
    kill(process, SIGKILL);
    // Only when the process has ended is its report complete.
    waitpid(process, nullptr, 0);

    int mustBeThere = 0, lines = 0;
    std::ifstream file(report);
    // Keeps the last sum that was told at least 300 ms before the kill. Later ones may be lost or
    // stored, so the row is compared with at least and not with equal.
    for (int64_t time, gold; file >> time >> gold; ++lines)
      if (time <= killedAt - 300) mustBeThere = int(gold);
    // With too few lines the comparison would prove nothing.
    EXPECT_GT(lines, 20);
    EXPECT_GE(StoredGold(1), mustBeThere);
  }
  posix_spawn_file_actions_destroy(&actions);
  unlink(report.c_str());
}
