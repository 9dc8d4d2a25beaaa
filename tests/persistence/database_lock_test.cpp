/*
 * Tests who owns the database when a server's line breaks and another server or a restored backup
 * comes in meanwhile. Both sides live in one process: what runs through line.connectionString can
 * be cut off, what uses connectionString directly plays the undisturbed rival. The first tests use
 * a bare DatabaseLock, the next ones a whole SavingServer whose saves must stop or be repeated,
 * and the last one leaves a transaction idle.
 */
#include "persistence/database_lock.h"

#include <thread>

#include "persistence/database_line.h"
#include "persistence/player_ledger.h"
#include "persistence/saving_server.h"

using namespace std::chrono_literals;
using DatabaseLockTest = DatabaseTest;

TEST_F(DatabaseLockTest, IsTakenAgainAfterAnOutage) {
  DatabaseLine line(connectionString);
  std::optional<DatabaseLock> first(line.connectionString);
  EXPECT_THROW(DatabaseLock{connectionString}, std::runtime_error);
  line.isCut = true;
  // Nobody takes the lock during this outage. After it, first has half a second to take it again,
  // and then a rival must fail as before.
  std::this_thread::sleep_for(1500ms);
  line.isCut = false;
  std::this_thread::sleep_for(500ms);
  EXPECT_THROW(DatabaseLock{connectionString}, std::runtime_error);
  EXPECT_FALSE(first->IsLost());

  line.isCut = true;
  const DatabaseLock second(connectionString);
  // Cut off, first cannot learn of second. It finds out once the line is back, for which the loop
  // grants up to 10 s.
  EXPECT_FALSE(first->IsLost());
  line.isCut = false;
  for (int i = 0; i < 100 && !first->IsLost(); ++i) std::this_thread::sleep_for(100ms);
  EXPECT_TRUE(first->IsLost());
}

TEST_F(DatabaseLockTest, ABackupPutBackMeanwhileIsNoOtherServer) {
  DatabaseLine line(connectionString);
  const DatabaseLock first(line.connectionString);
  DatabaseConnection db(connectionString);
  // Two states a backup can leave: a table without rows or no table at all. Neither names another
  // server, so writing may go on.
  for (const char* backup : {"DELETE FROM server_runs", "DROP TABLE server_runs"}) {
    line.isCut = true;
    std::this_thread::sleep_for(300ms);
    db.Execute(backup);
    line.isCut = false;
    EXPECT_NO_THROW(DatabaseLock::CheckBeforeWriting(line.connectionString)) << backup;
  }

  line.isCut = true;
  db.Execute("DROP TABLE IF EXISTS server_runs");
  const DatabaseLock second(connectionString);
  line.isCut = false;
  for (int i = 0; i < 100 && !first.IsLost(); ++i) std::this_thread::sleep_for(100ms);
  EXPECT_TRUE(first.IsLost());
  EXPECT_THROW(PlayerLedger(line.connectionString).WriteGrants(), DatabaseError);
}

TEST_F(SavedPlayersTest, WhoHasLostTheDatabaseStoresNothingMore) {
  DatabaseLine line(connectionString);
  SavingServer first(line.connectionString);
  first.db->LockDatabase();
  auto& ship = first.LogIn(1);
  line.isCut = true;
  {
    // This lock is released again before the line returns, so first has to notice an owner that
    // has come and gone. The 7 marks what that owner stored, and the 99 must not replace it.
    const DatabaseLock second(connectionString);
    DatabaseConnection(connectionString).Execute("UPDATE player_data SET gold=7");
  }
  ship.gold = 99;
  first.db->SaveAllPlayerDataDirect(ship.GetObject());
  line.isCut = false;  // and nobody else is there any more
  first.WaitUntil([&] { return first.world.HasQuit(); });
  EXPECT_EQ(first.db->FlushAllCacheToMySQL(), 1u);
  EXPECT_EQ(StoredGold(1), 7);
}

TEST_F(SavedPlayersTest, ABackupPutBackMeanwhileGetsWhatTheServerKnows) {
  DatabaseLine line(connectionString);
  SavingServer server(line.connectionString);
  server.db->LockDatabase();
  auto& ship = server.LogIn(1);
  ship.gold = 99;
  server.db->SaveAllPlayerDataDirect(ship.GetObject());
  // Once 99 has been stored, no further save is asked for. When it replaces the 7 below, the
  // server has written again what it knew.
  server.WaitUntil([&] { return StoredGold(1) == 99; });
  line.isCut = true;
  std::this_thread::sleep_for(300ms);
  DatabaseConnection db(connectionString);
  db.Execute("UPDATE player_data SET gold=7");
  db.Execute("DELETE FROM server_runs");
  line.isCut = false;
  server.WaitUntil([&] { return StoredGold(1) == 99; });
}

// Its program may have been stopped just before the COMMIT.
TEST_F(DatabaseLockTest, TransactionThatStandsStillIsRolledBack) {
  DatabaseConnection db(connectionString);
  db.Execute("CREATE TABLE ships (id INT)");
  DatabaseTransaction transaction(db);
  db.Execute("INSERT INTO ships VALUES (1)");
  std::this_thread::sleep_for(6s);
  EXPECT_THROW(transaction.Commit(), DatabaseError);
}
