/*
 * Runs a game server with connected test clients, sends it guild messages as players would, and
 * compares the answers with the ships, the purses and the database rows. Orders go through a
 * helper that waits, clears the player's answers, sends and takes the first reply; tests that need
 * two orders at once send them directly. Larger guilds are set up by writing member rows before
 * the members log in, since a login is what loads the guild. The last part starts the test program
 * again as a child, lets it be killed in the middle of payments, and checks that the gold in its
 * database still adds up.
 */
#include "guilds/guild_system.h"

#include <sys/wait.h>

#include <csignal>
#include <set>

#include "player/player_currency.h"
#include "server/login_test.h"

namespace {

class GuildTest : public GameServerTest {
 protected:
  // The three kinds of response end up in one list, so a test compares texts without caring which
  // message carried them. The handlers belong to this player's own client, hence the WorldScope.
  // Clearing at the end keeps whatever arrived during the login from passing as the answer to the
  // first order.
  TestPlayer& LogIn(const std::string& name) {
    TestPlayer& player = GameServerTest::LogIn(name);
    WorldScope scope(player.world);
    NetClient& net = NetClient::Current();
    const auto hear = [&player](auto& answer) {
      player.answers.push_back(WithoutMarks(*answer.message));
    };
    net.Handle<GuildCreateResponseMessage>(hear);
    net.Handle<GuildApplyResponseMessage>(hear);
    net.Handle<GuildActionResponseMessage>(hear);
    player.answers.clear();
    return player;
  }
  // What the server answers. It has forgotten the player's last order.
  template <class M>
  std::string Order(TestPlayer& player, const M& order) {
    StepFor(1.6);
    // Clearing comes after the pause, so a late answer that arrives during it isn't mistaken for
    // the answer to this order.
    player.answers.clear();
    player.Send(order);
    return Answer(player);
  }
  // Gives the first answer since the last clearing. When none has come by the end of the wait the
  // result is an empty string, so the comparison fails instead of front() being called on an empty
  // list.
  std::string Answer(TestPlayer& player) {
    WaitUntil([&] { return !player.answers.empty(); });
    return player.answers.empty() ? "" : player.answers.front();
  }
  // For questions answered with data of type M rather than with a text. The handler is in place
  // before the question goes out, and without an answer the caller gets a default M.
  template <class M>
  M Ask(TestPlayer& player, const auto& question) {
    M answer;
    bool isThere = false;
    {
      WorldScope scope(player.world);
      NetClient::Current().Handle<M>([&](M& message) {
        answer = std::move(message);
        isThere = true;
      });
    }
    StepFor(1.1);
    player.Send(question);
    WaitUntil([&] { return isThere; });
    return answer;
  }
  GuildInfoResponseMessage Info(TestPlayer& player) {
    return Ask<GuildInfoResponseMessage>(player, GuildInfoRequestMessage{});
  }

  int Id(const std::string& name) { return Stored<int>("player_id", name); }
  PlayerCurrency& Purse(const std::string& name) {
    return *ServerShip(name)->Get<PlayerCurrency>();
  }
  void SetGold(const std::string& name, int gold) {  // as if it was earned
    // Receive takes a difference, which may be negative: from the 50,000,000 a new player starts
    // with, SetGold(name, 299'999) passes -49,700,001.
    Purse(name).Receive(gold - Purse(name).gold, 0, 0);
  }
  // The guild as GuildSystem knows it, 0 for none. It can lag behind guild_members, so tests wait
  // for it after a login.
  int GuildOf(const std::string& name) { return GuildSystem::GetGuildId(Id(name)); }
  template <class T = int64_t>
  T Select(const std::string& sql) {
    // Each call opens a connection of its own. A query without a value gives T(), which is 0 for
    // numbers.
    return DatabaseConnection(connectionString).SelectValue<T>(sql).value_or(T());
  }
  void Execute(const std::string& sql) { DatabaseConnection(connectionString).Execute(sql); }

  // A guild AAA of these, each in the role of his place: leader, co-leader, diplomat, member.
  int Gather(std::vector<std::string> names) {
    EXPECT_EQ(Order(LogIn(names[0]), GuildCreateMessage{"Loot", "AAA", ""}),
              "Guild created successfully!");
    const int guildId = GuildOf(names[0]);
    // The place in names picks the role, so no more than four names fit. The first entry is there
    // to keep the places aligned: the founder becomes leader by founding.
    constexpr int roles[] = {GuildRole::Leader, GuildRole::CoLeader, GuildRole::Diplomat,
                             GuildRole::Member};
    for (size_t i = 1; i < names.size(); ++i) {
      // The account has to exist before its id can be read, and the member row has to be there
      // before the login that loads it. The wait below covers the time until the server knows the
      // membership.
      CreateAccount(names[i]);
      const int id = Select<int>("SELECT id FROM accounts WHERE username='" + names[i] + "'");
      Execute(Concat("INSERT INTO guild_members VALUES (", guildId, ",", id, ",", roles[i], ")"));
      LogIn(names[i]);
      WaitUntil([&] { return GuildOf(names[i]) == guildId; });
    }
    return guildId;
  }
};

TEST_F(GuildTest, FoundingOneTakesTheFeeAndTheName) {
  TestPlayer &anne = LogIn("anne"), &bob = LogIn("bob");
  // Each order breaks one rule, mostly by the smallest step: 11 letters where 10 are allowed, a
  // comma, a space that a name may have but a tag may not, a description of 201 characters. The
  // order with nothing filled in is refused for its name, which is checked first.
  const std::pair<GuildCreateMessage, std::string> refused[] = {
      {{"Elevenchars", "AAA", ""},
       "Invalid guild name! (2-10 letters/numbers, space, _ - . $ + & ! #)"},
      {{"A,B", "AAA", ""}, "Invalid guild name! (2-10 letters/numbers, space, _ - . $ + & ! #)"},
      {{"Loot", "A B", ""}, "TAG must be exactly 3 characters (A-Z, 0-9, _ - . $ + & ! #)!"},
      {{{}, {}, {}}, "Invalid guild name! (2-10 letters/numbers, space, _ - . $ + & ! #)"},
      {{"Loot", "AAA", std::string(201, 'x')}, "Description is too long! (max 200)"},
  };
  for (auto& [order, answer] : refused) EXPECT_EQ(Order(anne, order), answer);
  // One coin less than the fee.
  SetGold("anne", 299'999);
  EXPECT_EQ(Order(anne, GuildCreateMessage{"Loot", "ab1", ""}),
            "Not enough gold! (Required: 300,000 gold)");

  // Both want the same tag at the same moment.
  SetGold("anne", 300'000);
  SetGold("bob", 300'000);
  // Order() would wait for the first answer before the second order is sent. One shared pause and
  // two sends in a row put both foundings under way together.
  StepFor(1.6);
  anne.answers.clear();
  // The names differ, so the clash can only come from the tags: "ab1" and "AB1" count as the same
  // one.
  anne.Send(GuildCreateMessage{" Loot ", "ab1", {}});
  bob.Send(GuildCreateMessage{"Wolves", "AB1", {}});
  // Either of the two may win, so the answers are compared as a set. Two equal answers would
  // shrink it to one element and fail.
  const std::set<std::string> answers{Answer(anne), Answer(bob)};
  EXPECT_EQ(answers, (std::set<std::string>{"Guild created successfully!",
                                            "Guild name or TAG already exists!"}));
  // Together they had 600,000 and one fee of 300,000 is gone, so the loser has kept or got back
  // his whole purse.
  EXPECT_EQ(Purse("anne").gold + Purse("bob").gold, 300'000);
  // The founder is the one whose purse is empty. The other player's client must then see the tag
  // on the founder's ship, in capitals.
  const std::string founder = Purse("anne").gold ? "bob" : "anne";
  TestPlayer& other = Purse("anne").gold ? anne : bob;
  EXPECT_EQ(other.Ship(founder)->guildTag, "AB1");
  EXPECT_EQ(Select("SELECT COUNT(*) FROM guilds"), 1);
  EXPECT_EQ(Stored<int>("gold", founder), 0);
}

TEST_F(GuildTest, KnowsItsMembersAfterAFailedLogin) {
  const int guildId = Gather({"anne"});
  CreateAccount("bob");
  Execute("INSERT INTO guild_members SELECT " + std::to_string(guildId) +
          ", id, 0 FROM accounts WHERE username='bob'");
  // With this table away the loading of bob's guild fails, while the rest of his login still
  // works.
  Execute("RENAME TABLE guild_join_cooldowns TO away");
  // Has to exist before the login, or the error would be logged unseen.
  LogCapture log;
  LogIn("bob");
  WaitUntil([&] { return log.Contains("LoadPlayerGuild error"); });
  Execute("RENAME TABLE away TO guild_join_cooldowns");
  // Bob doesn't log in again, so the membership has to come from a later attempt by the server
  // itself.
  StepFor(5);
  WaitUntil([&] { return GuildOf("bob") == guildId; });
  EXPECT_EQ(ServerShip("bob")->guildTag, "AAA");
}

TEST_F(GuildTest, TakesInNoMoreThan75) {
  const int guildId = Gather({"anne", "bob"});
  // bob is players.back() only until the next login, so he is taken before cora and dan arrive.
  TestPlayer &anne = players.front(), &bob = players.back();
  TestPlayer &cora = LogIn("cora"), &dan = LogIn("dan");
  EXPECT_EQ(Order(cora, GuildApplyMessage{guildId + 1}), "Guild application failed.");
  EXPECT_EQ(Order(cora, GuildApplyMessage{guildId}), "You have applied to guild Loot.");
  EXPECT_EQ(Order(dan, GuildApplyMessage{guildId}), "You have applied to guild Loot.");
  EXPECT_EQ(Order(anne, GuildAcceptMessage{-5}),
            "This player no longer has an active application to your guild.");
  const auto asked = Ask<GuildApplicationsResponseMessage>(bob, GuildApplicationsRequestMessage{});
  EXPECT_EQ(asked.applications,
            (std::vector<GuildApplicationEntry>{{Id("cora"), "cora"}, {Id("dan"), "dan"}}));

  // Two members and these 72 make 74, which leaves one place for two applicants.
  for (int i = 0; i < 72; ++i)
    Execute(Concat("INSERT INTO guild_members VALUES (", guildId, ",", 1000 + i, ",0)"));
  StepFor(1);
  anne.answers.clear();
  // Both officers accept at the same moment, each a different applicant. Whichever comes second
  // must find the guild full.
  anne.Send(GuildAcceptMessage{Id("cora")});
  bob.answers.clear();
  bob.Send(GuildAcceptMessage{Id("dan")});
  const bool isCoraIn = Answer(anne) == "You have accepted cora.";
  EXPECT_EQ(Answer(isCoraIn ? bob : anne), "Guild is full!");
  // One of the two ids is guildId and the other 0. If both had got in, the sum would be twice
  // guildId.
  EXPECT_EQ(GuildOf("cora") + GuildOf("dan"), guildId);
  EXPECT_EQ(Select("SELECT COUNT(*) FROM guild_members"), 75);
}

TEST_F(GuildTest, AnswersOneSearchASecondWithTheLargest) {
  // The seq_ tables are MariaDB's built-in sequences: 25 guilds with the tags 101 to 125. Guild 7
  // alone gets members, three of them, so it must come first among the results.
  Execute(
      "INSERT INTO guilds (id, name, tag, leader_id) SELECT seq, CONCAT('Guild', seq), "
      "100 + seq, 1 FROM seq_1_to_25");
  Execute("INSERT INTO guild_members SELECT 7, seq, 0 FROM seq_1001_to_1003");
  TestPlayer& anne = LogIn("anne");
  std::vector<GuildSearchResponseMessage> answers;
  {
    WorldScope scope(anne.world);
    NetClient::Current().Handle<GuildSearchResponseMessage>(
        [&](auto& answer) { answers.push_back(answer); });
  }
  // A hundred searches in a row bring a single answer within the 0.9 seconds that follow it, and
  // that answer holds 20 of the 25 guilds.
  for (int i = 0; i < 100; ++i) anne.Send(GuildSearchMessage{});
  WaitUntil([&] { return !answers.empty(); });
  StepFor(0.9);
  ASSERT_EQ(answers.size(), 1u);
  ASSERT_EQ(answers[0].results->size(), 20u);
  EXPECT_EQ(answers[0].results->front().guildId, 7);
}

TEST_F(GuildTest, GivesEachRankItsRights) {
  const int guildId = Gather({"anne", "bob", "cora", "dan"});
  auto player = players.begin();
  TestPlayer &anne = *player++, &bob = *player++, &cora = *player++, &dan = *player;
  const int leader = Id("anne"), coLeader = Id("bob"), diplomat = Id("cora"), member = Id("dan");
  constexpr char noRole[] = "You don't have permission for this role change!";

  // Rights are checked before the target: dan, kicking himself, hears that he has no permission
  // and not that he can't remove himself, and nobody needs to have applied as 5.
  for (TestPlayer* low : {&cora, &dan}) {
    EXPECT_EQ(Order(*low, GuildKickMessage{member}),
              "You don't have permission to remove players!");
    EXPECT_EQ(Order(*low, GuildAcceptMessage{5}), "You don't have permission to accept players!");
    EXPECT_EQ(Order(*low, GuildDeclineMessage{5}),
              "You don't have permission to reject applications!");
    EXPECT_EQ(Order(*low, GuildSendGoldMessage{member, 1}),
              "You don't have permission to send gold!");
    EXPECT_EQ(Order(*low, GuildChangeRoleMessage{member, GuildRole::Diplomat}), noRole);
    EXPECT_EQ(Order(*low, GuildDisbandMessage{}), "You are not the guild leader!");
  }
  // The order of these lines matters, as the roles change on the way. Bob makes dan a diplomat and
  // cora a member, then anne raises cora to co-leader. That is why bob can no longer kick cora,
  // while anne still can.
  EXPECT_EQ(Order(bob, GuildKickMessage{leader}), "You can't remove the Leader!");
  EXPECT_EQ(Order(bob, GuildKickMessage{coLeader}), "You can't remove yourself!");
  EXPECT_EQ(Order(bob, GuildKickMessage{999}), "Player is not in the guild!");
  EXPECT_EQ(Order(bob, GuildChangeRoleMessage{member, GuildRole::CoLeader}), noRole);
  EXPECT_EQ(Order(bob, GuildChangeRoleMessage{leader, GuildRole::Member}), noRole);
  EXPECT_EQ(Order(bob, GuildChangeRoleMessage{member, GuildRole::Leader}), "Invalid role!");
  EXPECT_EQ(Order(bob, GuildChangeRoleMessage{member, GuildRole::Diplomat}), "Role updated!");
  EXPECT_EQ(Order(bob, GuildChangeRoleMessage{diplomat, GuildRole::Member}), "Role updated!");
  EXPECT_EQ(Order(anne, GuildChangeRoleMessage{leader, GuildRole::Member}), noRole);
  EXPECT_EQ(Order(anne, GuildChangeRoleMessage{diplomat, GuildRole::CoLeader}), "Role updated!");
  EXPECT_EQ(Order(bob, GuildKickMessage{diplomat}), "You can't remove the Co-Leader!");
  EXPECT_EQ(Order(anne, GuildLeaveMessage{}),
            "Leader cannot leave! Disband the guild or transfer leadership.");
  EXPECT_EQ(Order(anne, GuildKickMessage{diplomat}), "Player removed from guild!");

  // Sent without the pause of Order(), so the second one comes too soon.
  for (int i = 0; i < 2; ++i) anne.Send(GuildKickMessage{999});
  WaitUntil([&] { return anne.WasTold("Please wait a moment."); });

  const GuildInfoResponseMessage seen = Info(dan);
  EXPECT_EQ(seen.myRole, GuildRole::Diplomat);
  // Anne, bob and dan; cora is still connected but no longer counts.
  EXPECT_EQ(seen.onlineCount, 3);
  EXPECT_EQ(*seen.members,
            (std::vector<GuildMemberEntry>{{leader, "anne", GuildRole::Leader, true},
                                           {coLeader, "bob", GuildRole::CoLeader, true},
                                           {member, "dan", GuildRole::Diplomat, true}}));
  // The kick is the one entry: neither the founding nor the changes of role are logged.
  ASSERT_EQ(seen.logEntries->size(), 1u);
  EXPECT_EQ(WithoutMarks(*seen.logEntries->front().text), "cora was kicked by anne.");
  EXPECT_FALSE(Info(cora).inGuild);
  EXPECT_EQ(dan.Ship("cora")->guildTag, "");
  EXPECT_EQ(GuildOf("dan"), guildId);
}

TEST_F(GuildTest, WhoLeavesHasToWait) {
  const int guildId = Gather({"anne", "bob", "cora"});
  TestPlayer &anne = players.front(), &cora = players.back();
  const int bobsId = Id("bob");
  // Reads the seconds that follow the prefix. An answer without it gives 0, which lies far from
  // the hours expected below.
  const auto rest = [](const std::string& answer) {
    const std::string mark = GuildCooldownMessagePrefix;
    return answer.starts_with(mark) ? std::stoi(answer.substr(mark.size())) : 0;
  };

  // He is gone before the answer.
  std::next(players.begin())->Send(GuildLeaveMessage{});
  // Two steps give the order time to reach the server before the line drops.
  Step();
  Step();
  PullThePlug(*std::next(players.begin()));
  WaitUntil([&] { return GuildSystem::GetGuildId(bobsId) == 0; });
  EXPECT_EQ(Order(anne, GuildKickMessage{Id("cora")}), "Player removed from guild!");
  // Whoever is kicked waits 6 hours, 21,600 seconds, and whoever leaves or disbands waits 12,
  // 43,200 seconds.
  EXPECT_NEAR(rest(Order(cora, GuildApplyMessage{guildId})), 6 * 3600, 10);

  // After a restart the waiting times can only come from the database. They hold for founding as
  // well as for applying, and the wider margin of 60 seconds allows for the restart and the
  // logins.
  players.clear();
  StopServer();
  StartServer();
  EXPECT_NEAR(rest(Order(LogIn("cora"), GuildCreateMessage{"Wolves", "WLF", ""})), 6 * 3600, 60);
  EXPECT_NEAR(rest(Order(LogIn("bob"), GuildApplyMessage{guildId})), 12 * 3600, 60);
  TestPlayer& leader = LogIn("anne");
  WaitUntil([&] { return GuildOf("anne") == guildId; });
  EXPECT_EQ(Order(leader, GuildDisbandMessage{}), "Guild disbanded!");
  EXPECT_EQ(GuildOf("anne"), 0);
  EXPECT_NEAR(rest(Order(leader, GuildApplyMessage{guildId})), 12 * 3600, 60);
}

TEST_F(GuildTest, EndsForThoseWhoJustJoined) {
  const int guildId = Gather({"anne", "bob"});
  TestPlayer& cora = LogIn("cora");
  Order(cora, GuildApplyMessage{guildId});
  // The guild is disbanded and cora accepted in the same moment. However the two meet, no member
  // row may be left without its guild.
  players.front().Send(GuildDisbandMessage{});
  std::next(players.begin())->Send(GuildAcceptMessage{Id("cora")});
  WaitUntil([&] { return GuildOf("bob") == 0; });
  StepFor(1);
  EXPECT_EQ(GuildOf("cora"), 0);
  EXPECT_EQ(Select("SELECT COUNT(*) FROM guild_members"), 0);
  // Name and tag are free again, and cora has no waiting time from a guild that ended around her.
  EXPECT_EQ(Order(cora, GuildCreateMessage{"Loot", "AAA", ""}), "Guild created successfully!");
}

TEST_F(GuildTest, KeepsEveryCoin) {
  Gather({"anne", "bob", "cora"});
  auto player = players.begin();
  TestPlayer &anne = *player++, &bob = *player++, &cora = *player;
  const int corasId = Id("cora");
  SetGold("cora", 1'000'000);
  EXPECT_EQ(Order(cora, GuildDonateMessage{-5}), "Amount must be positive!");
  EXPECT_EQ(Order(cora, GuildDonateMessage{1'000'001}), "Not enough gold!");

  // She is gone, and the database too, before her gold is in the treasury.
  StepFor(1);
  line->isCut = true;
  cora.Send(GuildDonateMessage{1'000'000});
  StepFor(0.5);
  // The purse is charged at once, although the treasury can't be written yet. The server must
  // remember the gift and book it when the database is back, even with cora's connection gone.
  EXPECT_EQ(Purse("cora").gold, 0);
  PullThePlug(cora);
  line->isCut = false;
  const auto treasury = [&] { return Select("SELECT treasury FROM guilds"); };
  WaitUntil([&] { return treasury() == 1'000'000; });
  EXPECT_EQ(Stored<int>("gold", "cora"), 0);

  // Two officers pay out more than half of it.
  anne.answers.clear(), bob.answers.clear();
  // Each payment alone fits into the 1,000,000, both together don't. The refusal names the 400,000
  // that the first one has left.
  anne.Send(GuildSendGoldMessage{corasId, 600'000});
  bob.Send(GuildSendGoldMessage{corasId, 600'000});
  EXPECT_EQ((std::set<std::string>{Answer(anne), Answer(bob)}),
            (std::set<std::string>{"Gold sent!", "Treasury does not have enough gold! (400,000)"}));
  EXPECT_EQ(Stored<int>("gold", "cora"), 600'000);

  // 2,147,483,547 + 100 is 2,147,483,647, the most a signed 32-bit number holds, so one more coin
  // has to be refused. The refused coin stays in the treasury: 1,000,000 - 600,000 - 100 =
  // 399,900.
  SetGold("bob", 2'147'483'547);
  EXPECT_EQ(Order(anne, GuildSendGoldMessage{Id("bob"), 100}), "Gold sent!");
  EXPECT_EQ(Purse("bob").gold, 2'147'483'647);
  EXPECT_EQ(Order(anne, GuildSendGoldMessage{Id("bob"), 1}), "The purse is full!");
  EXPECT_EQ(treasury(), 399'900);
}

TEST_F(GuildTest, NoLostConnectionCostsACoin) {
  Gather({"anne", "bob"});
  players.clear();
  constexpr int donations = 15, gift = 100'000;
  const int before = Stored<int>("gold", "bob");
  for (int i = 0; i < donations; ++i) {
    TestPlayer& bob = LogIn("bob");
    WaitUntil([&] { return GuildOf("bob") > 0; });
    bob.Send(GuildDonateMessage{gift});
    // Takes one, two or three steps in turn, so the connection closes at different stages of the
    // donation.
    for (int frames = i % 3; frames >= 0; --frames) Step();
    ServerShip("bob")->Owner()->Close();
    players.clear();
    StepFor(0.5);
  }
  // The sums are read after the server has stopped, so no booking is still under way.
  StopServer();
  const int64_t treasury = Select("SELECT treasury FROM guilds");
  // More than 750,000 means that at least 8 of the 15 gifts arrived. Without this the sum below
  // would also hold if no donation had ever worked.
  EXPECT_GT(treasury, donations * gift / 2);
  EXPECT_EQ(Stored<int>("gold", "bob") + treasury, before);
}

// The program that the next test starts. It dies while a guild is founded and another one is paid.
TEST_F(GuildTest, DISABLED_PaysUntilKilled) {
  TestPlayer &anne = LogIn("anne"), &bob = LogIn("bob");
  // This founding and the first gift are answered before the dangerous part, so the next test can
  // count on one guild with at least 100,000.
  Order(anne, GuildCreateMessage{"Loot", "AAA", ""});
  Order(anne, GuildDonateMessage{100'000});
  StepFor(1);
  anne.Send(GuildDonateMessage{100'000});
  bob.Send(GuildCreateMessage{"Wolves", "WLF", ""});
  Step();
  Step();
  // No more steps are taken from here; what is already under way elsewhere has DIES_AFTER
  // milliseconds to get on. SIGKILL can't be caught, so nothing is saved or tidied up on the way
  // out.
  std::this_thread::sleep_for(std::chrono::milliseconds(std::stoi(std::getenv("DIES_AFTER"))));
  raise(SIGKILL);
}

struct KilledGuildServer : DatabaseTest {};

TEST_F(KilledGuildServer, CostsNoCoin) {
  // Different delays let the child die at different points of its bookings.
  for (const char* milliseconds : {"0", "2", "5", "10", "30", "100"}) {
    setenv("DIES_AFTER", milliseconds, true);
    const pid_t process = fork();
    if (process == 0) {
      // Replaces the child with a fresh run of this same program, limited to the test above. Its
      // DISABLED_ prefix keeps it out of ordinary runs, hence the second flag.
      execl("/proc/self/exe", "tests", "--gtest_filter=GuildTest.DISABLED_PaysUntilKilled",
            "--gtest_also_run_disabled_tests", nullptr);
      // Reached only if execl fails. The child then ends without a signal, and the check of
      // WIFSIGNALED reports it.
      _exit(1);
    }
    int status;
    waitpid(process, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status));
    // The child's database carries its process id, which execl doesn't change.
    const std::string its = Concat("tidewake_test_", process);
    {
      DatabaseConnection db(Concat(connectionString, ";Database=", its));
      const auto read = [&](const char* sql) { return *db.SelectValue<int64_t>(sql); };
      const int64_t guilds = read("SELECT COUNT(*) FROM guilds"),
                    treasury = read("SELECT SUM(treasury) FROM guilds");
      // A guild and its founder's member row come together or not at all.
      EXPECT_EQ(read("SELECT COUNT(*) FROM guild_members"), guilds);
      EXPECT_GE(treasury, 100'000);
      // Two players started with 50,000,000 each, and each guild has cost 300,000. With one guild
      // and one gift the purses hold 99,600,000, and adding 100,000 and 300,000 gives 100,000,000
      // again.
      EXPECT_EQ(read("SELECT SUM(gold) FROM player_data") + treasury + 300'000 * guilds,
                2 * 50'000'000);
    }
    // The killed child couldn't remove its database and directory, so it is done here, after the
    // connection above has closed.
    RunOnServer("DROP DATABASE " + its);
    std::filesystem::remove_all(std::filesystem::temp_directory_path() /
                                Concat("tidewake-", process));
  }
}

}  // namespace
