/*
 * Tests the database client: how connection strings are read, how values travel as parameters and
 * come back in rows, and how transactions, errors and reused connections behave. The settings
 * tests need no running database; the others use the DatabaseAccess fixture, which creates a ships
 * table through connectionString before the test opens connections of its own. ErrorNumber runs an
 * action and turns a thrown DatabaseError into its number for comparison.
 */
#include "persistence/database.h"

#include <thread>

#include "persistence/database_settings.h"
#include "persistence/test_database.h"

using Text = std::string;

// Gives -1 if nothing was thrown. Exceptions of another type pass through and fail the test.
static int ErrorNumber(auto&& action) {
  try {
    action();
  } catch (const DatabaseError& error) {
    return error.number;
  }
  return -1;
}

TEST(DatabaseSettings, ReadsKeysInAnyCaseAndQuotedValues) {
  // Spaces around keys and values are dropped and an empty entry is skipped. Quotes protect a
  // semicolon, and a doubled quote inside them stands for one, so 'a;b''c' is read as a;b'c. Of
  // the two Database keys the later one counts.
  const DatabaseSettings settings(
      "SERVER = db.example ;port=3307;;Uid=bob;PWD='a;b''c';Database=x;Pooling=true;"
      "Connection Timeout=2;SslMode=Required;database=game");
  EXPECT_EQ(settings.host, "db.example");
  EXPECT_EQ(settings.port, 3307u);
  EXPECT_EQ(settings.user, "bob");
  EXPECT_EQ(settings.password, "a;b'c");
  EXPECT_EQ(settings.database, "game");
  EXPECT_EQ(settings.connectSeconds, 2u);
  EXPECT_TRUE(settings.useTls);
  for (auto port : {"Port=many", "Port=99999999999"})
    EXPECT_THROW(DatabaseSettings{port}, std::runtime_error);
}

TEST(DatabaseSettings, AnUnreachableServerIs1042) {
  // One fails when connecting, the other when its name is looked up, yet callers see the same
  // number.
  for (auto server : {"Server=127.0.0.1;Port=1", "Server=no.such.host.invalid"})
    EXPECT_EQ(ErrorNumber([&] { DatabaseConnection db(server); }), DatabaseError::Unreachable);
}

class DatabaseAccess : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    // A skip in the base ends just that function, so this one has to return by itself before it
    // touches the database.
    if (IsSkipped()) return;
    DatabaseConnection(connectionString)
        .Execute(
            "CREATE TABLE ships (id INT AUTO_INCREMENT PRIMARY KEY, name VARCHAR(32) UNIQUE, "
            "gold BIGINT, speed FLOAT, built DATETIME, price DECIMAL(10,2))");
  }
};

TEST_F(DatabaseAccess, ValuesComeBackAsStored) {
  DatabaseConnection db(connectionString);
  // The name has characters of two, three and four bytes in UTF-8, and the gold is the largest
  // value a BIGINT takes, so a narrower character set or number on the way would show.
  db.Execute("INSERT INTO ships (name, gold, speed, built, price) VALUES (@n, @g, @s, @b, @p)",
             {{"n", "Müwe ⚓ 🐙"},
              {"g", INT64_MAX},
              {"s", 0.1f},
              {"b", "2024-02-29 23:59:58"},
              {"p", "-2.50"}});
  EXPECT_EQ(db.LastInsertedId(), 1);
  db.Execute("INSERT INTO ships (name) VALUES (@name)", {{"name", std::nullopt}});

  const auto rows = db.Select("SELECT * FROM ships ORDER BY id LIMIT @count", {{"count", 5}});
  ASSERT_EQ(rows.size(), 2u);
  const auto& ship = rows[0];
  EXPECT_EQ(ship.Get<Text>("name"), "Müwe ⚓ 🐙");
  EXPECT_EQ(ship.Get<int64_t>("gold"), INT64_MAX);
  // A number that does not fit gives the fallback and not its lower 32 bits.
  EXPECT_EQ(ship.Get("gold", 7), 7) << "too large for an int";
  EXPECT_EQ(ship.Get<float>("speed"), 0.1f);
  EXPECT_EQ(ship.Get<Text>("built"), "2024-02-29 23:59:58");
  using namespace std::chrono;
  EXPECT_EQ(ship.Get<local_seconds>("built"),
            local_days{2024y / February / 29} + 23h + 59min + 58s);
  EXPECT_EQ(ship.Get<int>("price"), -2);
  EXPECT_EQ(ship.Get<double>("price"), -2.5);
  // Text that is no number and a column that is not in the row both lead to the fallback.
  EXPECT_EQ(ship.Get("name", 3), 3);
  EXPECT_EQ(ship.Get("mast", 4), 4);

  EXPECT_TRUE(rows[1].IsNull("name"));
  EXPECT_EQ(rows[1].Get<Text>("name", "none"), "none");
  // Without a fallback a NULL throws. SelectValue instead gives nullopt, both for a NULL and for a
  // missing row.
  EXPECT_THROW(rows[1].Get<int>("gold"), std::runtime_error);
  EXPECT_EQ(db.SelectValue<int>("SELECT gold FROM ships WHERE id=2"), std::nullopt);
  EXPECT_EQ(db.SelectValue<int>("SELECT id FROM ships WHERE id=3"), std::nullopt);
}

TEST_F(DatabaseAccess, DecimalsRoundHalfToEven) {
  DatabaseConnection db(connectionString);
  // A half goes to the even neighbour: 0.5 gives 0, 1.5 gives 2, 2.50 gives 2, but 2.51 gives 3.
  // The last number is 2^53 + 1, which a double cannot hold, so the conversion must not go through
  // one.
  const std::pair<const char*, int64_t> cases[] = {
      {"0.5", 0},   {"1.5", 2},
      {"2.50", 2},  {"2.51", 3},
      {"2.49", 2},  {"-0.5", 0},
      {"-0.6", -1}, {"-1.5", -2},
      {"41", 41},   {"9007199254740993.0", 9007199254740993}};
  for (const auto& [text, whole] : cases)
    EXPECT_EQ(db.SelectValue<int64_t>("SELECT CAST(@v AS DECIMAL(30,2))", {{"v", text}}), whole)
        << text;
}

TEST_F(DatabaseAccess, ParametersAreFoundOnlyWhereSqlHasValues) {
  DatabaseConnection db(connectionString);
  // Just the three bare @a are parameters, which gives 21 + 21 = 42 and 21. Those in quotes,
  // backticks and comments stay text, @@autocommit is a server variable, and @b needs no value as
  // it occurs in comments alone. The quotes inside the comments must not open a string either.
  const auto row = db.SelectRow(
      "SELECT '@a\\'@a' AS one, \"it''s @a\" AS `@a`, @a + @a AS three, @@autocommit AS four "
      "/* @b ' */ -- @b '\n, @a AS five # @b",
      {{"a", 21}});
  EXPECT_EQ(row->Get<Text>("one"), "@a'@a");
  EXPECT_EQ(row->Get<Text>("@a"), "it''s @a");
  EXPECT_EQ(row->Get<int>("three"), 42);
  EXPECT_TRUE(row->Get<bool>("four"));
  EXPECT_EQ(row->Get<int>("five"), 21);
  // A parameter without a value is reported as the caller's mistake, not as a DatabaseError.
  EXPECT_THROW(db.Execute("DELETE FROM ships WHERE id=@id"), std::invalid_argument);
}

TEST_F(DatabaseAccess, ManyRowsAndLists) {
  DatabaseConnection db(connectionString);
  const auto save =
      "INSERT INTO ships (name, gold, speed) VALUES (@n, @g, @s) "
      "ON DUPLICATE KEY UPDATE gold=@g, speed=@s";
  // Each row has a NULL or a number in another place, so types may change from row to row within
  // one call.
  db.ExecuteEach(save, {{{"n", "a"}, {"g", 1}, {"s", std::nullopt}},
                        {{"n", "bb"}, {"g", std::nullopt}, {"s", 2.5}},
                        {{"n", "ccc"}, {"g", 3}, {"s", 3.5}}});
  db.ExecuteEach(save, {{{"n", "a"}, {"g", 10}, {"s", 1.5}}});
  db.Execute(save, {{"n", "bb"}, {"g", 20}, {"s", 2}});
  // An empty list is allowed and changes nothing.
  db.ExecuteEach(save, {});
  const auto fleet = [&] {
    // GROUP_CONCAT leaves out a row in which one of these values is NULL. That all three ships
    // appear shows that the later calls have replaced the NULLs.
    return db.SelectValue<Text>(
        "SELECT GROUP_CONCAT(name, gold, '/', speed ORDER BY id) FROM ships");
  };
  EXPECT_EQ(fleet(), "a10/1.5,bb20/2,ccc3/3.5");

  EXPECT_EQ(db.Execute("UPDATE ships SET gold=3 WHERE name='ccc'"), 1) << "matched, not changed";
  const auto sink = "DELETE FROM ships WHERE name NOT IN (@names)";
  EXPECT_EQ(db.Execute(sink, {{"names", std::vector<Text>{"a", "ccc"}}}), 1);
  EXPECT_EQ(fleet(), "a10/1.5,ccc3/3.5");
  // Nothing is in an empty list, so NOT IN holds for both remaining ships and both go.
  EXPECT_EQ(db.Execute(sink, {{"names", std::vector<Text>{}}}), 2);
}

TEST_F(DatabaseAccess, OnlyACommittedTransactionStays) {
  for (const bool commit : {false, true}) {
    DatabaseConnection db(connectionString);
    // Declared after db and therefore destroyed first: what was not committed is undone while the
    // connection still exists.
    DatabaseTransaction transaction(db, Isolation::Serializable);
    db.Execute("INSERT INTO ships (name) VALUES (@n)", {{"n", commit ? "kept" : "lost"}});
    if (commit) transaction.Commit();
  }
  DatabaseConnection db(connectionString);
  EXPECT_EQ(db.SelectValue<Text>("SELECT GROUP_CONCAT(name) FROM ships"), "kept");
}

TEST_F(DatabaseAccess, ErrorsTellTheNumberAndNoValues) {
  DatabaseConnection db(connectionString);
  const auto insert = "INSERT INTO ships (name) VALUES (@n)";
  // The server's own message for a duplicate would quote the name. The apostrophe in it catches a
  // removal that ends at the first quote and leaves the rest standing.
  const DatabaseParameters secret{{"n", "sec'ret"}};
  db.Execute(insert, secret);
  try {
    db.Execute(insert, secret);
    ADD_FAILURE() << "the name is taken";
  } catch (const DatabaseError& error) {
    EXPECT_EQ(error.number, DatabaseError::DuplicateKey);
    EXPECT_EQ(Text(error.what()).find("ret"), Text::npos) << error.what();
  }
  EXPECT_EQ(ErrorNumber([&] { db.ExecuteEach(insert, {secret}); }), DatabaseError::DuplicateKey);
  EXPECT_EQ(ErrorNumber([&] { db.Select("SELECT mast FROM ships"); }),
            DatabaseError::UnknownColumn);
  EXPECT_EQ(ErrorNumber([&] { db.Select("SELECT 1 FROM fleets"); }), DatabaseError::UnknownTable);
  EXPECT_EQ(db.SelectValue<int>("SELECT COUNT(*) FROM ships"), 1) << "errors leave it usable";
}

TEST_F(DatabaseAccess, ConnectionsAreReusedOnlyWhenAsNew) {
  const auto id = [](DatabaseConnection& db) {
    return *db.SelectValue<int64_t>("SELECT CONNECTION_ID()");
  };
  int64_t first = 0, second = 0;
  {
    DatabaseConnection db(connectionString);
    first = id(db);
  }
  // The connection that the block above gave back is found by another thread, so kept ones are
  // shared between threads. The changed sql_mode then makes it unfit for the next user, who gets a
  // new one.
  std::thread([&] {
    DatabaseConnection db(connectionString);
    EXPECT_EQ(id(db), first);
    db.Execute("SET SESSION sql_mode='ANSI_QUOTES'");
  }).join();
  {
    DatabaseConnection db(connectionString);
    second = id(db);
    EXPECT_NE(second, first);
    // The statement that kills its own connection still gets an answer with a number; the one
    // after it gets none.
    EXPECT_EQ(ErrorNumber([&] { db.Execute("KILL @id", {{"id", second}}); }), 1927);
    EXPECT_EQ(ErrorNumber([&] { id(db); }), DatabaseError::NoAnswer);
  }
  {
    DatabaseConnection db(connectionString);
    // Two that are open at once cannot share a connection. The one whose id is noted is then
    // killed from outside while nobody uses it, so its death is first noticed when it is to be
    // reused.
    DatabaseConnection other(connectionString);
    EXPECT_NE(id(db), id(other));
    second = id(db);
  }
  RunOnServer("KILL " + std::to_string(second));
  DatabaseConnection db(connectionString);
  EXPECT_NE(id(db), second) << "a kept connection that died is replaced";
}
