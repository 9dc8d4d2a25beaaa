/*
 * Checks that EnsureTables builds the schema on an empty database, repairs older tables without
 * losing their rows, changes nothing on a second run, and logs a failure instead of throwing. The
 * tests alter tables by hand and then ask information_schema what came of it.
 */
#include "persistence/schema.h"

#include "engine/log.h"
#include "persistence/test_database.h"

class Schema : public DatabaseTest {
 protected:
  // The argument must hold a view's name and a WHERE clause, since another condition is appended
  // to it. COUNT gives a row even when nothing matches, so the result can be dereferenced.
  int Count(const std::string& what) {
    return *DatabaseConnection(connectionString)
                .SelectValue<int>("SELECT COUNT(*) FROM information_schema." + what +
                                  " AND TABLE_SCHEMA=DATABASE()");
  }
};

TEST_F(Schema, IsMadeOnceOnAnEmptyDatabase) {
  MakeWebTables();
  EnsureTables(connectionString);
  DatabaseConnection db(connectionString);
  EXPECT_EQ(Count("TABLES WHERE ENGINE='InnoDB'"), 19 + 3);
  // STATISTICS has one row for each column of an index, so this counts indexed columns.
  EXPECT_EQ(Count("STATISTICS WHERE INDEX_NAME LIKE 'idx_pd_%'"), 7);
  db.Execute("INSERT INTO player_data (player_id) VALUES (1)");
  // A row made from defaults alone has 50,000,000 gold, 15,000 hp and level 1, which add up to
  // 50,015,001.
  EXPECT_EQ(db.SelectValue<int>("SELECT gold + hp + player_level FROM player_data"), 50015001);

  // As long as somebody reads the tables, changing one fails, and that would be logged.
  DatabaseTransaction reading(db);
  for (const auto& row : db.Select("SELECT TABLE_NAME AS name FROM information_schema.TABLES "
                                   "WHERE TABLE_SCHEMA=DATABASE()"))
    db.Select("SELECT 1 FROM " + row.Get<std::string>("name"));
  LogCapture log;
  // The short timeout makes a blocked change fail after a second instead of waiting for the
  // reading transaction.
  EnsureTables(connectionString + ";Default Command Timeout=1");
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

TEST_F(Schema, OlderTablesGainWhatTheyLackAndKeepTheirRows) {
  EnsureTables(connectionString);
  DatabaseConnection db(connectionString);
  db.Execute(
      "ALTER TABLE player_data DROP COLUMN premium_until, DROP INDEX idx_pd_exp, "
      "MODIFY COLUMN seer_vision_remaining FLOAT NOT NULL DEFAULT 0");
  db.Execute("INSERT INTO player_data (player_id, gold) VALUES (7, 123)");
  db.Execute("ALTER TABLE guild_applications DROP INDEX uq_guild_applications_player");
  // Player 7 applied three times, which is possible only while the unique index is gone. It can
  // come back only once a single row is left: guilds 2 and 3 share the latest date, and the higher
  // guild_id stays.
  db.Execute(
      "INSERT INTO guild_applications VALUES (1, 7, '2024-01-02'), (2, 7, '2024-01-03'), "
      "(3, 7, '2024-01-03'), (4, 8, '2024-01-01')");

  EnsureTables(connectionString);
  // The sum is 123 only if the gold was kept and the new column starts at 0; a NULL would make the
  // whole sum NULL.
  EXPECT_EQ(db.SelectValue<int>("SELECT gold + premium_until FROM player_data"), 123);
  EXPECT_EQ(Count("STATISTICS WHERE INDEX_NAME='idx_pd_exp'"), 1);
  EXPECT_EQ(Count("COLUMNS WHERE COLUMN_NAME='seer_vision_remaining' AND DATA_TYPE='double'"), 1);
  EXPECT_EQ(db.SelectValue<std::string>(
                "SELECT GROUP_CONCAT(guild_id ORDER BY guild_id) FROM guild_applications"),
            "3,4");
  EXPECT_EQ(Count("STATISTICS WHERE INDEX_NAME='uq_guild_applications_player'"), 1);
}

TEST(SchemaWithoutDatabase, SaysSo) {
  LogCapture log;
  EnsureTables("Server=127.0.0.1;Port=1");
  EXPECT_EQ(log.Count("EnsureTables failed: "), 1);
}
