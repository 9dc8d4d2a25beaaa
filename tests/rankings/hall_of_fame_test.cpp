/*
 * Checks the hall of fame: medals by rank, a player's own rank with the way to the next, and the
 * lists by category. Tests write deeds straight into the database, let game time pass until the
 * server has read them, then ask as a logged-in player. The answers of all listening players land
 * in the shared ranks and lists, which the asking helpers clear first.
 */
#include "rankings/hall_of_fame_system.h"

#include "protocol/ranking_messages.h"
#include "server/login_test.h"
#include "server/server_afk_system.h"

namespace {

TEST(HallOfFameMedals, GetRarerTowardsTheTop) {
  for (auto [rank, medal] :
       {std::pair(-1, 0), {0, 0}, {1, 18}, {2, 17}, {5, 17}, {6, 16}, {746, 1}, {747, 0}})
    EXPECT_EQ(HallOfFameSystem::GetMedalForRank(rank), medal) << rank;
}

class HallOfFameTest : public GameServerTest {
 protected:
  // A player who never logs in.
  void AddPlayer(const std::string& name, const std::string& values) {
    DatabaseConnection db(connectionString);
    db.Execute("INSERT INTO accounts (username, password) VALUES (@name, '')", {{"name", name}});
    db.Execute("INSERT INTO player_data (player_id) VALUES (@id)", {{"id", db.LastInsertedId()}});
    Set(name, values);
  }
  // The values are pasted in as SQL, so they can set several columns and use expressions, while
  // the name is bound as a parameter. A running server learns of the change when it next reads.
  void Set(const std::string& name, const std::string& values) {
    DatabaseConnection(connectionString)
        .Execute("UPDATE player_data JOIN accounts ON accounts.id = player_id SET " + values +
                     " WHERE username=@name",
                 {{"name", name}});
  }
  TestPlayer& LogInAndListen(const std::string& name) {
    // Removed so that a player who stands idle through minutes of game time stays connected. The
    // tests call this once for each started server.
    server->Destroy(server->FindFirst<ServerAfkSystem>());
    TestPlayer& player = LogIn(name);
    WorldScope scope(player.world);
    NetClient& net = NetClient::Current();
    net.Handle<HallOfFameMyRankResponseMessage>(
        [this](auto& message) { ranks.push_back(message); });
    net.Handle<HallOfFameResponseMessage>([this](auto& message) { lists.push_back(message); });
    return player;
  }
  HallOfFameMyRankResponseMessage AskForRank(TestPlayer& player) {
    ranks.clear();
    player.Send(HallOfFameMyRankRequestMessage{});
    WaitUntil([&] { return !ranks.empty(); });
    // Questions that follow each other too closely go unanswered, as the test of the lists shows,
    // so this clears the way for the next one.
    StepFor(1.1);
    return ranks[0];
  }
  HallOfFameResponseMessage AskForList(TestPlayer& player, int category) {
    lists.clear();
    player.Send(HallOfFameRequestMessage{category, 3});
    WaitUntil([&] { return !lists.empty(); });
    StepFor(1.1);
    return lists[0];
  }
  // The server reads the players' deeds once a minute.
  void LetPass(double minutes) {
    // Moves the game clock on in small steps, then gives the database real time to answer and the
    // server a few steps to take the result in.
    for (double end = time + minutes * 60; time < end;) Step(0.1);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    StepFor(0.5);
  }

  std::vector<HallOfFameMyRankResponseMessage> ranks;
  std::vector<HallOfFameResponseMessage> lists;
};

TEST_F(HallOfFameTest, TellsAPlayersRankAndTheWayToTheNext) {
  AddPlayer("best", "player_level=12, exp=0");
  AddPlayer("close", "player_level=10, exp=150");  // a tenth of a point more than
  AddPlayer("equal", "player_level=10, exp=0");
  TestPlayer* anne = &LogInAndListen("anne");
  LetPass(1);
  HallOfFameMyRankResponseMessage answer = AskForRank(*anne);
  EXPECT_EQ(answer.myRank, 4);
  EXPECT_EQ(answer.prevEntry.playerName, "equal");
  // Anne has 100 points for level 1 and the player ahead has 1000 for level 10, so passing takes
  // the difference of 900 plus 1.
  EXPECT_EQ(answer.pointsNeededForNextRank, 901);
  EXPECT_EQ(answer.nextEntry.rank, 0);

  Set("anne", "player_level=10, exp=0");
  LetPass(1);
  answer = AskForRank(*anne);
  EXPECT_EQ(answer.myRank, 3);
  EXPECT_EQ(answer.prevEntry.playerName, "close");
  EXPECT_EQ(answer.prevEntry.medalIndex, 17);
  EXPECT_EQ(answer.nextEntry.playerName, "equal");
  EXPECT_EQ(answer.pointsAheadOfBehind, 0);
  EXPECT_EQ(ServerShip("anne")->medalIndex, 17);

  StopServer();
  players.clear();
  // Changed while no server runs. The fourth place reached below is worse than the stored third,
  // so this date has to come back untouched, with the day before the month.
  DatabaseConnection(connectionString)
      .Execute("UPDATE player_best_rank SET achieved_at = '2025-03-04'");
  StartServer();
  anne = &LogInAndListen("anne");
  Set("anne",
      "pvp_damage_total=450000, elite_points=12000, exp=30000, player_level=4, "
      "created_at=NOW() - INTERVAL 10 DAY");
  LetPass(1);
  answer = AskForRank(*anne);
  // The lines below drop fractions and add up to 474, but the total is 2.25 + 2.4 + 20 + 400 + 50
  // = 474.65, rounded to 475.
  EXPECT_EQ(answer.totalPoints, 475);
  EXPECT_EQ(*answer.formulaText,
            "Pirate Damage (450,000) ÷ 200,000 = 2\n"
            "Elite Points (12,000) ÷ 5,000 = 2\n"
            "EXP (30,000) ÷ 1,500 = 20\n"
            "Level (4) × 100 = 400\n"
            "Days since registration (10) × 5 = 50");
  EXPECT_EQ(answer.myRank, 4);
  EXPECT_EQ(answer.bestRank, 3);
  EXPECT_EQ(answer.bestRankDate, "04/03/2025");
}

TEST_F(HallOfFameTest, GivesNewPlayersTheirMedalAtOnce) {
  LogIn("anne");
  WaitUntil([&] { return ServerShip("anne")->medalIndex == 18; });
}

TEST_F(HallOfFameTest, ListsChangeEveryHalfHour) {
  StopServer();
  // Player i takes place i + 1 by experience, and anne fills the gap at 110, so she is 111th. By
  // kills the order is reversed: 111 to 119 are ahead of her, which makes her 10th.
  for (int i = 0; i < 120; ++i)
    if (i != 110) AddPlayer(Concat("player", i), Concat("exp=", 1000 - i, ", npc_kills=", i));
  CreateAccount("anne");
  Set("anne", "exp=890, npc_kills=110");
  DatabaseConnection(connectionString)
      .Execute("INSERT INTO guilds (name, tag, leader_id) VALUES ('Corsairs', 'COR', 1)");
  DatabaseConnection(connectionString)
      .Execute(
          "INSERT INTO guild_members (guild_id, player_id) "
          "SELECT 1, id FROM accounts WHERE username IN ('player0', 'anne')");
  StartServer();
  TestPlayer& player = LogInAndListen("anne");
  const auto names = [](const std::optional<std::vector<HallOfFameEntry>>& entries) {
    std::string text;
    for (const auto& entry : *entries)
      text += Concat(entry.rank, ' ', *entry.playerName, ' ', entry.amount, ' ');
    return text;
  };
  // Categories 9 and -1 get the same list as 0.
  for (int category : {0, 9, -1}) {
    const HallOfFameResponseMessage list = AskForList(player, category);
    ASSERT_EQ(list.topEntries->size(), 100u);
    EXPECT_EQ(list.topEntries->back().playerName, "player99");
    EXPECT_EQ(names(list.nearEntries), "110 player109 891 111 anne 890 112 player111 889 ");
    EXPECT_EQ(list.myRank, 111);
    EXPECT_LE(list.secondsUntilNextRefresh, 1800);
    EXPECT_GT(list.secondsUntilNextRefresh, 1780);
  }
  EXPECT_EQ(AskForList(player, 2).myRank, 10);
  const HallOfFameResponseMessage guilds = AskForList(player, 1);
  // A guild's amount is the sum of its members' experience, here 1000 + 890.
  EXPECT_EQ(names(guilds.topEntries), "1 Corsairs 1890 ");
  EXPECT_EQ(names(guilds.nearEntries), "1 Corsairs 1890 ");
  EXPECT_EQ(guilds.myRank, 1);

  lists.clear();
  for (int i = 0; i < 100; ++i) {
    player.Send(HallOfFameRequestMessage{0, 3});
    if (i % 2) Step();
  }
  StepFor(0.1);
  EXPECT_EQ(lists.size(), 1u);

  Set("player119", "npc_kills=5000");
  // Kills stored now do not show before the half hour is over: after 29 minutes the top is still
  // 119, and a minute later it is 5000.
  LetPass(29);
  EXPECT_EQ(AskForList(player, 2).topEntries->front().amount, 119);
  LetPass(1);
  EXPECT_EQ(AskForList(player, 2).topEntries->front().amount, 5000);
}

}  // namespace
