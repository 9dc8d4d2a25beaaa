/*
 * Checks that counts added to a player's records reach the database in full, even when the
 * connection is cut in between and a flush has to write the rest. The server writes through a line
 * that can be cut, while the test reads past it.
 */
#include "rankings/player_records.h"

#include "persistence/database_line.h"
#include "persistence/saving_server.h"

using PlayerRecordsTest = SavedPlayersTest;

TEST_F(PlayerRecordsTest, AreSummedAndOutlastOutagesAndTheShutdown) {
  DatabaseLine line(connectionString);
  SavingServer server(line.connectionString);
  server.Load(7);
  const auto hit = [](int playerId) {
    // Three such hits make 6,000,000,000, which is more than 32 bits can hold.
    IncrementPvpDamageAsync(playerId, 2'000'000'000);
    IncrementPirateDamageAsync(playerId, 2);
    IncrementNpcKillsAsync(playerId, 3);
    IncrementPlayerKillsAsync(playerId, 4);
    IncrementMonsterKillsAsync(playerId, 5);
    IncrementBoardingCountAsync(playerId, 6);
    // A negative amount must change nothing: one hit still adds 3.
    IncrementNpcKillsAsync(playerId, -1);
  };
  const auto stored = [&] {
    return DatabaseConnection(connectionString)
        .SelectValue<std::string>(
            "SELECT GROUP_CONCAT(CONCAT_WS(' ', player_id, pvp_damage_total, pirate_damage_total, "
            "npc_kills, player_kills, monster_kills, boarding_count)) FROM player_data");
  };
  hit(7);
  server.WaitUntil([&] { return stored() == "7 2000000000 2 3 4 5 6"; });
  line.isCut = true;
  // Ids without a player must not keep the counts of player 7 from being saved.
  for (int playerId : {0, -7, 7, 8}) hit(playerId);  // there is no player 8
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  line.isCut = false;
  hit(7);
  EXPECT_EQ(server.db->FlushAllCacheToMySQL(), 0u);
  EXPECT_EQ(stored(), "7 6000000000 6 9 12 15 18");
}
