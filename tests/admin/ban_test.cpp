/*
 * Types ban and kick commands at the server's console and checks the answers in the log, the rows
 * in a real test database and what the players get to read. The database answers some time after a
 * command has returned, so Type and Check keep stepping the sea until the answer is there. The
 * server reaches the database through a line that a test can cut, while the test's own queries go
 * there directly.
 */
#include <cstdlib>
#include <ctime>
#include <thread>

#include "admin/admin_console.h"
#include "admin/ban_list.h"
#include "engine/log.h"
#include "persistence/database_line.h"
#include "persistence/database_manager.h"
#include "persistence/test_database.h"
#include "world/sea_test.h"

namespace {

// An operator types at a server whose database line can be cut.
struct BanTest : DatabaseTest {
  void SetUp() override {
    DatabaseTest::SetUp();
    if (IsSkipped()) return;
    // The order matters: the environment has to name the line before the DatabaseManager is
    // created, or the server would go past it.
    line.emplace(connectionString);
    setenv("GAME_DB_CONNECTION", line->connectionString.c_str(), true);
    sea.emplace();
    sea->server.Create("DatabaseManager").Add<DatabaseManager>();
    sea->server.Create("Bans").Add<BanSystem>();
  }
  void TearDown() override {
    // Taken down in reverse: the server goes before the line it uses, and both before the base
    // clears up.
    sea.reset();
    line.reset();
    DatabaseTest::TearDown();
  }

  // The database works in real time, so each round steps the sea by a millisecond and sleeps as
  // long. The test fails after 10,000 rounds. The condition is asked once more at the end and must
  // bear being repeated.
  void WaitFor(auto&& condition) {
    for (int i = 0; i < 10'000 && !condition(); ++i) {
      sea->Step(0.001);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(condition());
  }
  // The log is kept for the whole test, so the awaited answer must differ from what earlier
  // commands have left there.
  void Type(std::string_view command, std::string_view answer) {
    DedicatedServerConsole::ProcessCommand(command);
    WaitFor([&] { return log.Contains(answer); });
  }
  BanSystem::BanCheckResult Check(const std::string& name) {
    std::optional<BanSystem::BanCheckResult> answer;
    BanSystem::IsBannedAsync(name, [&](auto result) { answer = result; });
    WaitFor([&] { return answer.has_value(); });
    return *answer;
  }

  LogCapture log;
  std::optional<DatabaseLine> line;
  std::optional<Sea> sea;
};

TEST_F(BanTest, EndsOnTheDatabasesClock) {
  // Puts the server's local time half a day away from UTC. An end reckoned by that clock would
  // miss the two days or the minute checked below. The C library takes a changed TZ over with
  // tzset.
  setenv("TZ", "Pacific/Auckland", true);
  tzset();
  Type("ban bob 2 cheating  badly", "BANNED: bob for 2 days. Reason: cheating badly");
  unsetenv("TZ");
  tzset();

  // The name is found in other letters than it was typed in, and the two blanks in the reason have
  // become one.
  const auto ban = Check("BOB");
  EXPECT_TRUE(ban.isBanned);
  EXPECT_EQ(ban.reason, "cheating badly");
  DatabaseConnection db(connectionString);
  EXPECT_EQ(db.SelectValue<int>("SELECT TIMESTAMPDIFF(SECOND, banned_at, expires_at) FROM bans"),
            2 * 24 * 3600);
  EXPECT_LT(db.SelectValue<int>("SELECT TIMESTAMPDIFF(SECOND, banned_at, NOW()) FROM bans"), 60);

  // Moves the end into the past instead of waiting two days. The row stays but no longer counts.
  db.Execute("UPDATE bans SET expires_at = NOW() - INTERVAL 1 SECOND");
  EXPECT_FALSE(Check("bob").isBanned);
}

TEST_F(BanTest, TheLatestBanCountsUntilAllAreLifted) {
  Type("ban bob 2 first", "BANNED: bob for 2 days");
  // Leading dashes and capitals are accepted, and a duration that is no number makes the ban
  // permanent, which shows as an empty expiresAt.
  Type("--BAN bob soon second", "BANNED: bob for PERMANENT");
  const auto ban = Check("bob");
  EXPECT_EQ(ban.reason, "second");
  EXPECT_FALSE(ban.expiresAt);

  // Its answer isn't awaited, so the unban right behind must cover this ban as well as the two
  // before.
  DedicatedServerConsole::ProcessCommand("ban bob -3 third");
  Type("unban bob", "UNBANNED: bob");
  EXPECT_FALSE(Check("bob").isBanned);
}

TEST_F(BanTest, ThrowsThePlayerOutWhoReadsWhy) {
  std::map<std::string, std::string> read;
  for (const char* name : {"ann", "bob", "eve", "joe"}) {
    World& player = sea->Join();
    sea->ServerShip(player).SetPlayerInfo(name, int(sea->clients.size()));
    WorldScope scope(player);
    NetClient::Current().disconnected.Add(*player.FindFirst<NetworkManager>(),
                                          [&, name](auto& why) { read[name] = WithoutMarks(why); });
  }
  Type("ban bob 0 cheating", "BANNED: bob");
  Type("kick eve", "KICKED: eve");
  // Bob and eve must be gone first, since kickall reports how many it has thrown out.
  WaitFor([] { return NetServer::Current().ConnectionCount() == 2; });
  Type("kickall", "KICKED ALL: 2");
  WaitFor([&] { return read.size() == 4; });
  EXPECT_EQ(read["bob"], "You are permanently banned. Reason: cheating");
  for (const char* name : {"ann", "eve", "joe"}) EXPECT_EQ(read[name], "You were kicked.");
}

TEST_F(BanTest, SaysWhenTheDatabaseFails) {
  line->isCut = true;
  Type("ban bob 2 cheating", "BAN FAILED: bob");
  Type("unban bob", "UNBAN FAILED: bob");
  EXPECT_FALSE(log.Contains("BANNED: "));
  // Without a database the check still answers, and lets the player in.
  EXPECT_FALSE(Check("bob").isBanned);
}

TEST_F(BanTest, TheTableOutlivesTheServer) {
  Type("ban bob 2 cheating", "BANNED: bob");
  // A second BanSystem stands for the restart: it verifies the table again and must keep the row.
  sea->server.Create("After a restart").Add<BanSystem>();
  EXPECT_EQ(log.Count("BanSystem: Ban table verified."), 2);
  EXPECT_TRUE(Check("bob").isBanned);
}

}  // namespace
