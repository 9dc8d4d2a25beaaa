/*
 * Checks how battle points turn into ranks and medals and how sinking a player earns them. The
 * first test calls plain functions; the others run a game server with a database, report kills to
 * BattlePointsSystem and compare the reward it calls back with the stored rows and the messages
 * players hear. Some change tables behind the server's back, to see what it reads again and what
 * it keeps.
 */
#include <set>

#include "guilds/guild_system.h"
#include "protocol/ranking_messages.h"
#include "rankings/battle_points_ranks.h"
#include "rankings/battle_points_system.h"
#include "server/login_test.h"

namespace {

TEST(BattlePointsRanksTest, FollowFromThePoints) {
  // Values lie on both sides of a limit: 99 points are still rank 1, and 100 are rank 2. From rank
  // 1 on, the medal is 100 plus the rank.
  const struct {
    int64_t points;
    int rank, medal;
    const char* name;
  } cases[] = {
      {-5, 0, 0, ""},
      {0, 0, 0, ""},
      {1, 1, 101, "Nameless Soul"},
      {99, 1, 101, "Nameless Soul"},
      {100, 2, 102, "Lost Drifter"},
      {1'488'999, 60, 160, "Mythic Captain"},
      {1'489'000, 61, 161, "Sea Legend"},
      {10'000'000, 61, 161, "Sea Legend"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(BattlePointsRanks::GetRankIndex(c.points), c.rank) << c.points;
    EXPECT_EQ(BattlePointsRanks::GetMedalSpriteId(c.rank), c.medal) << c.points;
    EXPECT_EQ(BattlePointsRanks::GetName(c.rank), c.name) << c.points;
  }
  EXPECT_EQ(BattlePointsRanks::GetName(62), "");
  EXPECT_EQ(BattlePointsRanks::GetThreshold(0), 0);
  EXPECT_EQ(BattlePointsRanks::GetThreshold(70), 1'489'000);

  // Levels off the scale count as its nearest end: -3 pays 1 to 3 like level 1, and 12 pays 20 to
  // 23 like level 8. With so few values to roll, 300 rolls are practically sure to meet both ends.
  for (auto [level, least, most] :
       {std::tuple(-3, 1, 3), {1, 1, 3}, {3, 5, 7}, {8, 20, 23}, {12, 20, 23}}) {
    std::set<int> rewards;
    for (int i = 0; i < 300; ++i) rewards.insert(BattlePointsRanks::RollKillReward(level));
    EXPECT_EQ(*rewards.begin(), least) << level;
    EXPECT_EQ(*rewards.rbegin(), most) << level;
  }
}

class BattlePointsTest : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
    if (!IsSkipped()) MakeWebTables();
  }
  // Hears what the server tells a player about battle points.
  struct Ear {
    // The handlers keep a pointer to this object, so it must stay in place for as long as the
    // player can receive messages.
    explicit Ear(TestPlayer& player) {
      WorldScope scope(player.world);
      NetClient& net = NetClient::Current();
      net.Handle<BattlePointsUpdateMessage>([this](auto& message) { updates.push_back(message); });
      net.Handle<BattlePointsLeaderboardResponseMessage>(
          [this](auto& message) { lists.push_back(*message.entries); });
    }
    std::vector<BattlePointsUpdateMessage> updates;
    std::vector<std::vector<BattlePointsLeaderboardEntry>> lists;
  };
  int IdOf(const std::string& name) { return ServerShip(name)->playerId; }
  // Waits for the callback, so it has to come with 0 for a refused kill too. The steps afterwards
  // let the update messages reach the players.
  int Sink(const std::string& killer, const std::string& victim, int victimLevel = 3) {
    std::optional<int> reward;
    BattlePointsSystem::Instance()->TryAwardKillBattlePoints(
        IdOf(killer), IdOf(victim), victimLevel, [&](int points) { reward = points; });
    WaitUntil([&] { return reward.has_value(); });
    StepFor(0.2);
    return *reward;
  }
  int CountLogged() { return *db().SelectValue<int>("SELECT COUNT(*) FROM bp_kill_log"); }
  DatabaseConnection& db() { return *connection; }
  // Empty until a test opens it, so db() must not be called before that.
  std::optional<DatabaseConnection> connection;
};

TEST_F(BattlePointsTest, TwoKillsOfAVictimPayInTwelveHours) {
  connection.emplace(connectionString);
  TestPlayer& anne = LogIn("anne");
  TestPlayer& bob = LogIn("bob");
  Ear ear(anne);
  // Initialisers run from left to right, so first is the earlier kill. Neither the third kill nor
  // the one of oneself is paid or logged.
  const int first = Sink("anne", "bob"), second = Sink("anne", "bob");
  EXPECT_GE(first, 5);
  EXPECT_LE(first, 7);
  EXPECT_EQ(Sink("anne", "bob"), 0);
  EXPECT_EQ(Sink("anne", "anne"), 0);
  EXPECT_EQ(CountLogged(), 2);
  EXPECT_EQ(Stored<int>("battle_points", "anne"), first + second);
  ASSERT_EQ(ear.updates.size(), 2u);
  EXPECT_EQ(ear.updates[0].gained, first);
  EXPECT_EQ(ear.updates[1].battlePoints, first + second);
  EXPECT_EQ(bob.Ship("anne")->bpMedalSpriteId, 101);

  // Moves one of the two kills out of the twelve hours, which makes room for another paid one.
  // From 90 points, a reward of at least 20 passes the 100 that rank 2 needs.
  db().Execute("UPDATE bp_kill_log SET killed_at = NOW() - INTERVAL 12 HOUR LIMIT 1");
  db().Execute("UPDATE player_data SET battle_points = 90 WHERE player_id=@id",
               {{"id", IdOf("anne")}});
  EXPECT_GE(Sink("anne", "bob", 8), 20);
  EXPECT_EQ(ear.updates.back().rankIndex, 2);
  EXPECT_EQ(bob.Ship("anne")->bpMedalSpriteId, 102);
}

TEST_F(BattlePointsTest, AreBothLoggedAndPaidOrNeither) {
  connection.emplace(connectionString);
  LogIn("anne");
  LogIn("bob");
  auto& guilds = *server->FindFirst<GuildSystem>();
  for (const char* name : {"anne", "bob"}) guilds.SetPlayerGuildTag(IdOf(name), "SEA", 1);
  EXPECT_EQ(Sink("anne", "bob"), 0) << "mates";
  EXPECT_EQ(CountLogged(), 0);
  guilds.SetPlayerGuildTag(IdOf("bob"), "", 0);
  // Points may stay at 0, but paying any now fails in the database, and the log entry must then be
  // undone as well. Bob left the guild first, or the kill would be refused for that reason.
  db().Execute("ALTER TABLE player_data ADD CONSTRAINT poor CHECK (battle_points = 0)");
  EXPECT_EQ(Sink("anne", "bob"), 0);
  EXPECT_EQ(CountLogged(), 0);
}

TEST_F(BattlePointsTest, AFailedReadTakesNothingAway) {
  connection.emplace(connectionString);
  TestPlayer& anne = LogIn("anne");
  LogIn("bob");
  Sink("anne", "bob");
  Ear ear(anne);
  db().Execute("ALTER TABLE player_data RENAME COLUMN battle_points TO hidden");
  StepFor(5);
  anne.Send(BattlePointsRequestMessage{});
  anne.Send(BattlePointsLeaderboardRequestMessage{100});
  StepFor(1);
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  StepFor(1);
  EXPECT_TRUE(ear.updates.empty() && ear.lists.empty());
  EXPECT_EQ(ServerShip("anne")->bpMedalSpriteId, 101);
  db().Execute("ALTER TABLE player_data RENAME COLUMN hidden TO battle_points");
  // Anne asks nothing again, yet both answers have to arrive once the column is back.
  StepFor(60);
  WaitUntil([&] { return !ear.updates.empty() && !ear.lists.empty(); });
  EXPECT_EQ(ear.updates[0].rankIndex, 1);
  EXPECT_EQ(ear.lists[0][0].playerName, "anne");
}

TEST_F(BattlePointsTest, OneReadServesAllWhoAskForTheBest) {
  connection.emplace(connectionString);
  TestPlayer& anne = LogIn("anne");
  TestPlayer& bob = LogIn("bob");
  Ear annesEar(anne), bobsEar(bob);
  db().Execute("UPDATE player_data SET battle_points = 300 + player_id");
  anne.Send(BattlePointsLeaderboardRequestMessage{0});
  bob.Send(BattlePointsLeaderboardRequestMessage{1});
  WaitUntil([&] { return !annesEar.lists.empty() && !bobsEar.lists.empty(); });
  ASSERT_EQ(annesEar.lists[0].size(), 2u);
  EXPECT_EQ(annesEar.lists[0][0].playerName, "bob");
  EXPECT_EQ(annesEar.lists[0][1].medalSpriteId, 103);
  EXPECT_EQ(bobsEar.lists[0].size(), 1u);

  db().Execute("UPDATE player_data SET battle_points = 0");
  // After 2 seconds the list still holds both players from the earlier read. After 10 more it has
  // been read anew, and players with 0 points are left out.
  for (double pause : {2, 10}) {
    StepFor(pause);
    anne.Send(BattlePointsLeaderboardRequestMessage{100});
    WaitUntil([&, count = annesEar.lists.size()] { return annesEar.lists.size() > count; });
  }
  EXPECT_EQ(annesEar.lists[1].size(), 2u);
  EXPECT_EQ(annesEar.lists[2].size(), 0u);
}

}  // namespace
