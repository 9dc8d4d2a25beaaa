/*
 * Tests the load bot from its command line to its choice of a target. The settings are read in a
 * bare world, while the other tests run against a real game server and follow the statuses that
 * each client has collected during its login. For the target, the bot is added to the world of an
 * ordinary player, where its choice can be asked for directly.
 */
#include "admin/headless_load_bot_client.h"
#include "combat/player_health.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {
TEST(LoadBotSettings, ComeFromTheCommandLine) {
  const auto read = [](std::vector<std::string> arguments) {
    // The arguments belong to a world, so each reading gets one of its own and makes it current.
    World world({.arguments = std::move(arguments)});
    WorldScope scope(world);
    LoadBotSettings settings;
    settings.ReadArguments();
    return settings;
  };
  // The number is filled up to four digits and a longer one stays whole. Zero, negative and
  // unreadable ones count as 1. The option is found in capitals too.
  for (auto [index, name] : {std::pair{"0", "lb_0001"},
                             {"-3", "lb_0001"},
                             {"x", "lb_0001"},
                             {"42", "lb_0042"},
                             {"12345", "lb_12345"}})
    EXPECT_EQ(read({"-BOTINDEX", index}).username, name);
  // A full name goes before a prefix, and a prefix alone takes the number 1.
  EXPECT_EQ(read({"-username", "alice", "-userPrefix", "zz_"}).username, "alice");
  EXPECT_EQ(read({"-userPrefix", "zz_"}).username, "zz_0001");
  // Held between 0.08 and 2. A decimal comma isn't understood as a half and gives 0.22.
  for (auto [text, interval] :
       {std::pair{"0.01", 0.08f}, {"5", 2.0f}, {"0.5", 0.5f}, {"0,5", 0.22f}})
    EXPECT_EQ(read({"-moveInterval", text}).moveInterval, interval);
  for (auto [text, rate] : {std::pair{"120", 30}, {"1", 5}, {"abc", 30}})
    EXPECT_EQ(read({"-targetFps", text}).framesPerSecond, rate);
  // A port that is 0 or beyond 65535 becomes 7777, not the nearest valid one.
  for (auto [text, port] : {std::pair{"0", 7777}, {"70000", 7777}, {"7000", 7000}})
    EXPECT_EQ(read({"-port", text}).port, port);
  // "False" and "0" switch the attacks off, but "no" doesn't.
  for (auto [text, attacks] : {std::pair{"False", false}, {"0", false}, {"no", true}})
    EXPECT_EQ(read({"-attack", text}).attacks, attacks);
  EXPECT_EQ(read({"-transport", "KCP "}).transportMode, "kcp");
}

struct LoadBot : GameServerTest {
  TestPlayer& Launch(const std::string& index) {
    return Connect({.arguments = {"-botIndex", index}});
  }
};

TEST_F(LoadBot, RegistersLogsInAndSails) {
  for (auto index : {"1", "2"}) Launch(index);
  WaitUntil([&] { return players.front().IsAt("Ready!") && players.back().IsAt("Ready!"); });
  const Vec3 place = ServerShip("lb_0001")->GetObject().Position();
  StepFor(5);
  EXPECT_NE(ServerShip("lb_0001")->GetObject().Position(), place);

  // The first clients are gone, so the new one has to log in to an account that it can't register
  // again.
  players.clear();
  Launch("1");  // the account exists now
  WaitUntil([&] { return players.back().IsAt("Ready!"); });
}

TEST_F(LoadBot, FiftyAtOnceWaitTheirTurn) {
  constexpr size_t count = 50;
  for (size_t i = 0; i < count; ++i) {
    const std::string name = Concat("bot", i);
    // The accounts exist beforehand and registering is off, so all fifty go the same way through
    // the queue.
    CreateAccount(name);
    players.emplace_back(
        network, WorldSetup{.arguments = {"-loadbot", "-username", name, "-password", "secret",
                                          "-autoRegister", "0"}});
  }
  std::vector<double> starts;
  std::vector<bool> hasStarted(count);
  WaitUntil([&] {
    size_t underWay = 0, ready = 0, i = 0;
    for (TestPlayer& player : players) {
      // Searches all statuses so far, not just the latest, so a bot that has moved on still counts
      // as started. `hasStarted` keeps its time from being noted twice.
      const bool isVerified = std::find(player.statuses.begin(), player.statuses.end(),
                                        "Verifying...") != player.statuses.end();
      if (isVerified && !hasStarted[i]) starts.push_back(time), hasStarted[i] = true;
      ready += player.IsAt("Ready!");
      underWay += isVerified && !player.IsAt("Ready!");
      ++i;
    }
    // Checked at each look: no more than three may be between "Verifying..." and "Ready!".
    EXPECT_LE(underWay, 3);
    return ready == count;
  });
  // The times were noted in the order of the starts. Two bots let in at the same look would show a
  // gap of 0 and fail.
  for (size_t i = 1; i < starts.size(); ++i) EXPECT_GE(starts[i] - starts[i - 1], 0.149);
  EXPECT_EQ(players.back().statuses[0], "In queue: 50");
  EXPECT_EQ(players.back().statuses[1], "In queue: 49 / 49");
}

TEST_F(LoadBot, TriesAgainWhenItIsRefused) {
  const std::string bans = DatabaseSettings(connectionString).database + ".bans";
  RunOnServer("INSERT INTO " + bans +
              " (username, reason, banned_at, expires_at, banned_by) "
              "VALUES ('lb_0001', 'test', NOW(), '2099-12-31 18:30:00', 'admin')");
  TestPlayer& bot = Launch("1");
  const auto countTries = [&] {
    return std::count(bot.statuses.begin(), bot.statuses.end(), "Verifying...");
  };
  // A third "Verifying..." means that two refusals were each followed by a new try. Once the ban
  // is gone, the same client must get in without a new launch.
  WaitUntil([&] { return countTries() == 3; });
  RunOnServer("DELETE FROM " + bans);
  WaitUntil([&] { return bot.IsAt("Ready!"); });
}

TEST_F(LoadBot, KeepsItsTargetWhileThatIsInRange) {
  TestPlayer& player = LogIn("bob");
  for (auto name : {"near", "far"}) LogIn(name);
  const auto place = [&](const std::string& name, float x) {
    ServerShip(name)->Get<MapZoneManager>()->ServerTeleportToMap("1-1", x, -2);
    StepFor(1);
  };
  // Near is 3 away from bob and far is 8, both within range.
  place("bob", 0.5f), place("near", 3.5f), place("far", 8.5f);

  WorldScope scope(player.world);
  auto& bot = player.world.Create("Bot").Add<HeadlessLoadBotClient>();
  const auto target = [&] {
    const PlayerHealth* found = bot.GetAttackTarget(*LocalPlayer());
    return found ? found->Get<ShipRouteMove>()->playerName : "";
  };
  // The player's world is current by now, so the server's has to be made current for the teleport.
  const auto moveAway = [&](const std::string& name) {
    WorldScope serverScope(*server);
    place(name, 20);
  };
  EXPECT_EQ(target(), "near");
  moveAway("near");
  // Near is out of range, but the next search isn't due yet, so far isn't found until 2.1 seconds
  // later.
  EXPECT_EQ(target(), "") << "it has searched a moment ago";
  StepFor(2.1);
  EXPECT_EQ(target(), "far");
  moveAway("far");
  StepFor(3);
  EXPECT_EQ(target(), "");
}
}  // namespace
