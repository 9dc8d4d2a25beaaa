/*
 * Drives registration, login, loading and departure on a whole game server with a real database,
 * through the messages that a player's client sends. A typical test creates an account, connects,
 * sends a login and steps the clock until the client has recorded an answer, a loading stage or
 * its ready message. It then compares what the client saw with the ship in the server's world or
 * the row in the database. Game time moves in steps that the tests take, so limits on repeated
 * requests have to be waited out with StepFor().
 */
#include "server/login_test.h"

#include "combat/player_health.h"
#include "engine/one_answer.h"
#include "player/player_currency.h"
#include "server/server_login_system.h"
#include "world/map_zone_manager.h"

class ServerLoginTest : public GameServerTest {};

TEST_F(ServerLoginTest, PlayerRegistersAndComesIntoTheWorld) {
  OneAnswer website("200 OK");
  // Keeps a proxy set in the environment from taking the request that is meant for the local
  // website.
  setenv("no_proxy", "127.0.0.1", 1);
  setenv("WEBSITE_BASE_URL", Concat("http://127.0.0.1:", website.port, "/").c_str(), 1);
  // The spaces around the token, like those around the mail address below, must be gone in what
  // the website receives.
  setenv("INTERNAL_API_TOKEN", " token ", 1);
  TestPlayer& bob = Connect();
  bob.Send(RegisterMessage{"bob", ToHex(Sha256("secret")), " bob@example.com "});
  WaitUntil([&] { return !bob.answers.empty(); });
  EXPECT_EQ(bob.answers[0], "Registration successful! Now log in.");
  // The thread has to be finished before the checks below read what it received.
  website.thread.join();
  unsetenv("INTERNAL_API_TOKEN"), unsetenv("WEBSITE_BASE_URL");
  EXPECT_TRUE(website.received.starts_with("POST /api/internal/send_verify_email.php "));
  EXPECT_TRUE(ContainsIgnoreCase(website.received, "\r\nAuthorization: Bearer token\r\n"));
  EXPECT_TRUE(ContainsIgnoreCase(website.received, "\r\nX-Internal-Token: token\r\n"));
  EXPECT_TRUE(
      website.received.ends_with(R"({"player_id":1,"username":"bob","email":"bob@example.com"})"))
      << website.received;

  SendLogin(bob, "bob");
  WaitUntil([&] { return bob.readyCount > 0; });
  const std::vector<std::string> stages{"Connecting...",          "Verifying...",
                                        "Creating ship...",       "Spawning on server...",
                                        "Loading data...",        "Applying data...",
                                        "Preparing map...",       "Loading ship...",
                                        "Loading inventory...",   "Loading quests...",
                                        "Loading profile...",     "Finalizing...",
                                        "Synchronizing world...", "Ready!"};
  EXPECT_EQ(bob.statuses, stages);
  // Progress may stand still between two stages, as equal values count as sorted, but it must not
  // fall.
  EXPECT_TRUE(std::is_sorted(bob.progress.begin(), bob.progress.end()));
  ASSERT_TRUE(bob.Ship());
  EXPECT_EQ(bob.Ship()->playerName, "bob");
  EXPECT_EQ(bob.Ship()->Get<PlayerCurrency>()->gold, Stored<int>("gold", "bob"));
}

TEST_F(ServerLoginTest, RequestsAreRefusedWithAReason) {
  CreateAccount("bob");
  TestPlayer& player = Connect();
  const std::string hash = ToHex(Sha256("secret"));
  // Old answers are cleared first, so the one returned belongs to this message.
  const auto answerTo = [&](const auto& message) {
    player.answers.clear();
    player.Send(message);
    WaitUntil([&] { return !player.answers.empty(); });
    return player.answers[0];
  };
  // The first four cases each spoil one thing: version, name, password hash or the proof made with
  // the nonce. The last passes those checks, its version in spite of the spaces, and fails because
  // this player has not asked for a nonce yet.
  struct {
    LoginMessage message;
    const char* answer;
  } cases[]{
      {{"bob", hash, hash, "0.9"}, "Wrong game version! Update the game and try again."},
      {{"b", hash, hash, gameVersion}, "Invalid username! (3-20 letters/numbers, _ - . $ + & ! #)"},
      {{"bob", "x", hash, gameVersion}, "Invalid login data!"},
      {{"bob", hash, {}, gameVersion}, "Invalid login data!"},
      {{"bob", hash, hash, " 1.0 "}, "Login error — try again!"},  // without a nonce
  };
  for (auto& c : cases) EXPECT_EQ(answerTo(c.message), c.answer);

  SendLogin(player, "bob", "wrong");
  WaitUntil([&] { return player.WasTold("Wrong username or password!"); });
  // Password and proof are right here, but the proof is made with the nonce that the wrong
  // password has just used up.
  EXPECT_EQ(answerTo(LoginMessage{"bob", hash, ToHex(Sha256(hash + player.nonce)), gameVersion}),
            "Login error — try again!")
      << "a nonce serves once";
  StepFor(3);
  player.Send(NonceRequestMessage{});
  StepFor(1);
  // Takes the nonce out and leaves the field empty, so that an answer to the second request would
  // show.
  const std::string nonce = std::exchange(player.nonce, "");
  player.Send(NonceRequestMessage{});
  // This wait does two things: it gives a second nonce time to arrive, which must not happen, and
  // it makes the first one about 30 seconds old, too old for the login that follows.
  StepFor(30);
  EXPECT_EQ(player.nonce, "") << "asked again too soon";
  EXPECT_EQ(answerTo(LoginMessage{"bob", hash, ToHex(Sha256(hash + nonce)), gameVersion}),
            "Session expired — try again!");

  EXPECT_EQ(answerTo(RegisterMessage{"ann", hash, "\xe4nn@example.com"}), "Invalid email!");
  // The refused registration just before has started the waiting time too. Once it is over, BOB is
  // found to be taken by bob, so names are compared without regard to case.
  EXPECT_EQ(answerTo(RegisterMessage{"BOB", hash, ""}), "Wait a few seconds before trying again!");
  StepFor(3);
  EXPECT_EQ(answerTo(RegisterMessage{"BOB", {}, hash}), "This username already exists!");

  RunOnServer("INSERT INTO " + DatabaseSettings(connectionString).database +
              ".bans (username, reason, banned_at, expires_at, banned_by) VALUES "
              "('Bob', 'cheating', NOW(), '2099-12-31 18:30:00', 'admin')");
  StepFor(3);
  SendLogin(player, "bob");
  WaitUntil([&] {
    return player.WasTold("You are banned until 2099-12-31 18:30. Reason: " +
                          AsWritten("cheating"));
  });
}

TEST_F(ServerLoginTest, TenthWrongPasswordBlocksTheAddress) {
  CreateAccount("bob");
  // Each attempt comes over a new connection, so the failures must be counted by address for the
  // block to come about.
  const auto answerTo = [&](const std::string& password) {
    TestPlayer& player = Connect();
    SendLogin(player, "bob", password);
    WaitUntil([&] { return !player.answers.empty(); });
    return player.answers[0];
  };
  for (int i = 0; i < 9; ++i) EXPECT_EQ(answerTo("guess"), "Wrong username or password!");
  LogIn("eve");  // who guesses has an account too
  // The cut line makes a login that cannot be checked, and that must not count as a wrong
  // password. Nine guesses came before it, and Eve's success did not set them back to zero. So the
  // next guess is the tenth and is still answered as a wrong password, and after it even the right
  // one is refused.
  line->isCut = true;
  EXPECT_EQ(answerTo("secret"), "Server error!");
  line->isCut = false;
  EXPECT_EQ(answerTo("guess"), "Wrong username or password!");
  EXPECT_EQ(answerTo("secret"), "Too many failed attempts. Wait a few minutes.");
  StepFor(120);
  EXPECT_EQ(answerTo("secret"), "Login successful!");
}

TEST_F(ServerLoginTest, NobodyGetsInWhileTheBansCannotBeRead) {
  // Without the table the server cannot tell whether Bob is banned, and it has to refuse him
  // rather than take him for not banned.
  RunOnServer("DROP TABLE " + DatabaseSettings(connectionString).database + ".bans");
  CreateAccount("bob");
  TestPlayer& bob = Connect();
  SendLogin(bob, "bob");
  WaitUntil([&] { return !bob.answers.empty(); });
  EXPECT_EQ(bob.answers[0], "Server error!");
}

TEST_F(ServerLoginTest, WhoNeverLogsInMakesRoom) {
  TestPlayer &bob = LogIn("bob"), &idle = Connect();
  // A connection has about 60 seconds to log in. The idle one is still there after 58 and gone
  // after 62. The late one sends its login after about 59 and is still connected more than five
  // seconds later, because the login has ended its limit.
  StepFor(58);
  EXPECT_TRUE(idle.IsConnected());
  CreateAccount("late");
  TestPlayer& late = Connect();
  StepFor(4);
  EXPECT_FALSE(idle.IsConnected());
  EXPECT_TRUE(bob.IsConnected());
  StepFor(55);
  SendLogin(late, "late");
  WaitUntil([&] { return late.readyCount > 0; });
  StepFor(5);
  EXPECT_TRUE(late.IsConnected());
}

TEST_F(ServerLoginTest, SystemsOfTheSceneAreNotCreatedAgain) {
  StopServer();
  LoadServer();
  // LoadServer() is used instead of StartServer() because the system has to be in the scene before
  // the first step; the server must then find it and add no second one.
  server->Create("Bans").Add<BanSystem>();
  WaitUntil([&] { return server->FindFirst<ServerManager>()->IsReady(); });
  EXPECT_EQ(server->FindAll<BanSystem>().size(), 1);
}

TEST_F(ServerLoginTest, AccountIsInTheWorldOnce) {
  TestPlayer& first = LogIn("bob");
  TestPlayer& second = Connect();
  SendLogin(second, "BOB");
  WaitUntil([&] { return second.readyCount > 0; });
  EXPECT_TRUE(first.WasTold("Account logged in from another location"));
  WaitUntil([&] { return !first.IsConnected(); });
  EXPECT_EQ(server->FindAll<ShipRouteMove>().size(), 1);
  EXPECT_EQ(second.Ship()->playerName, "bob") << "as registered";
  EXPECT_FALSE(ServerLoginSystem::GetOfflineShipByPlayerId(second.Ship()->playerId));
}

TEST_F(ServerLoginTest, OthersSeeAShipOnceItIsComplete) {
  TestPlayer& bob = LogIn("bob");
  ServerShip("bob")->ServerSetTarget({8, 3});
  CreateAccount("eve");
  TestPlayer& eve = Connect();
  SendLogin(eve, "eve");
  bool isSeen = false;
  // The condition runs after each step, so the ship's state is examined in the very step in which
  // Bob first sees it.
  WaitUntil([&] {
    if (!isSeen && bob.Ship("eve")) {
      isSeen = true;
      EXPECT_TRUE(HasItsStoredState(ServerShip("eve")->GetObject()));
    }
    EXPECT_FALSE(bob.Ship("")->playerName.empty());
    return eve.readyCount > 0;
  });
  EXPECT_TRUE(isSeen);
  ServerShip("bob")->ServerSetTarget({-8, -3});
  // The first half second lets the new course reach Eve's program; during the second the ship must
  // really move there.
  StepFor(0.5);
  const Vec3 before = eve.Ship("bob")->GetObject().Position();
  StepFor(0.5);
  EXPECT_GT((eve.Ship("bob")->GetObject().Position() - before).Length(), 0.5f);
}

TEST_F(ServerLoginTest, ShipOfALostConnectionStaysAndComesBackAsItWas) {
  TestPlayer& bob = LogIn("bob");
  ServerShip("bob")->Get<MapZoneManager>()->ServerTeleportToMap("1-2", 155, 4);
  const int playerId = ServerShip("bob")->playerId;
  // This removes the player from the list, so bob must not be used after it. The ship stays in the
  // server's world.
  PullThePlug(bob);
  ASSERT_TRUE(ServerShip("bob"));
  EXPECT_EQ(ServerLoginSystem::GetOfflineShipCountInMap("1-2"), 1);

  // A ship without a player leaves after about 90 seconds. The hit comes after about 61 and the
  // look at the ship after about 121, so it can still be there because the hit began a new count.
  StepFor(60);
  auto& health = *ServerShip("bob")->Get<PlayerHealth>();
  health.TakeDamageFromNpc(500, "Kraken", 80);
  const int hp = health.hp, gold = ServerShip("bob")->Get<PlayerCurrency>()->gold;
  StepFor(60);
  ASSERT_TRUE(ServerShip("bob")) << "the hit starts the time again";
  auto& database = *server->FindFirst<DatabaseManager>();
  database.AddPlayerRewardAsync(playerId, 7, 0, 0);
  const Vec3 place = ServerShip("bob")->GetObject().Position();

  CreateAccount("bob");
  TestPlayer& again = Connect();
  SendLogin(again, "bob");
  // Rewards arrive while the ship has no player and then in each step of the loading stage. The
  // sum must be exact at the end: a reward that reached just the database or was added twice would
  // show as a difference in gold.
  int granted = 7;
  WaitUntil([&] {
    if (again.IsAt("Loading data...")) {
      database.AddPlayerRewardAsync(playerId, 1, 0, 0);
      ++granted;
    }
    return again.readyCount > 0;
  });
  EXPECT_GT(granted, 7);
  EXPECT_TRUE(again.WasTold("Login successful!"));
  EXPECT_EQ(server->FindAll<ShipRouteMove>().size(), 1);
  EXPECT_EQ(again.Ship()->Get<PlayerHealth>()->hp, hp);
  EXPECT_EQ(again.Ship()->GetObject().Position(), place);
  EXPECT_EQ(again.Ship()->Get<MapZoneManager>()->currentMapId, "1-2");
  EXPECT_EQ(ServerShip("bob")->Get<PlayerCurrency>()->gold, gold + granted);

  PullThePlug(again);
  StepFor(91);
  EXPECT_FALSE(ServerShip("bob"));
  WaitUntil([&] { return Stored<int>("gold", "bob") == gold + granted; });
}

TEST_F(ServerLoginTest, NoBrokenOffLoginTakesAShipOutOfAFight) {
  LogIn("bob");
  // Looks the ship up at each use, so that no pointer is kept across a login.
  const auto health = [this] { return ServerShip("bob")->Get<PlayerHealth>(); };
  for (const char* stage : {"Verifying...", "Loading data...", "Applying data...",
                            "Loading quests...", "Synchronizing world..."}) {
    // The hit also starts the ship's time again, so it does not run out while the stages are tried
    // one after the other.
    health()->TakeDamageFromNpc(500, "Kraken", 80);
    const int hp = health()->hp;
    TestPlayer& again = Connect();
    SendLogin(again, "bob");
    WaitUntil([&] { return again.IsAt(stage); });
    again.Disconnect();
    StepFor(0.1);
    ASSERT_TRUE(ServerShip("bob")) << stage;
    // The login may break off while the ship is being loaded, so its hp is compared once its
    // stored state is there.
    WaitUntil([&] { return HasItsStoredState(ServerShip("bob")->GetObject()); });
    EXPECT_EQ(health()->hp, hp) << stage;
  }
  StepFor(85);
  ASSERT_TRUE(ServerShip("bob"));
  health()->TakeDamageFromNpc(health()->hp, "Kraken", 80);
  EXPECT_TRUE(health()->isDead);
  StepFor(91);
  EXPECT_FALSE(ServerShip("bob"));
}

TEST_F(ServerLoginTest, ServerStopsWhilePlayersLoad) {
  for (auto name : {"ann", "bob", "eve"}) {
    CreateAccount(name);
    SendLogin(Connect(), name);
  }
  // The rows change after the logins were sent, to values that are easy to recognise. The server
  // then stops in the middle of loading, and saving a ship that is not filled yet would overwrite
  // them.
  RunOnServer("UPDATE " + DatabaseSettings(connectionString).database +
              ".player_data SET gold=123, hp=777, pos_x=5, map_id='2-1'");
  WaitUntil([&] { return players.front().IsAt("Loading ship..."); });
  StopServer();
  for (auto name : {"ann", "bob", "eve"}) {
    EXPECT_EQ(Stored<int>("gold", name), 123);
    EXPECT_EQ(Stored<int>("hp", name), 777);
    EXPECT_EQ(Stored<std::string>("map_id", name), "2-1");
  }
}

TEST_F(ServerLoginTest, NoOrderCountsWhileThePlayerLoads) {
  CreateAccount("bob");
  TestPlayer& bob = Connect();
  SendLogin(bob, "bob");
  WaitUntil([&] { return bob.IsAt("Loading data..."); });
  bob.Send(LogoutRequestMessage{});
  bob.Send(RespawnRequestMessage{});
  WaitUntil([&] { return bob.readyCount > 0; });
  // Orders sent during loading must be dropped, not kept for later: half a second after the ready
  // message there is still no reaction. The same respawn request is answered afterwards, which
  // shows that the loading was the reason for the silence.
  StepFor(0.5);
  EXPECT_TRUE(bob.countdown.empty());
  EXPECT_FALSE(bob.WasTold("You are not dead!"));
  bob.Send(RespawnRequestMessage{});
  WaitUntil([&] { return bob.WasTold("You are not dead!"); });
}

TEST_F(ServerLoginTest, FailedLoadingLeavesNothingBehind) {
  CreateAccount("bob");
  const std::string schema = DatabaseSettings(connectionString).database;
  // The login itself gets by without this table, so it succeeds and the loading after it fails.
  RunOnServer("RENAME TABLE " + schema + ".player_data TO " + schema + ".hidden");
  TestPlayer& bob = Connect();
  SendLogin(bob, "bob");
  WaitUntil([&] { return bob.WasTold("Server error!"); });
  EXPECT_TRUE(bob.WasTold("Login successful!")) << "it was the loading that failed";
  RunOnServer("RENAME TABLE " + schema + ".hidden TO " + schema + ".player_data");
  StepFor(0.1);
  EXPECT_FALSE(ServerShip("bob"));
  LogIn("bob");
}

TEST_F(ServerLoginTest, SlowServerLetsNobodyIn) {
  CreateAccount("bob");
  // Steps of 0.02 seconds make 50 a second instead of the usual 60. The short real sleep lets
  // other threads run meanwhile.
  const auto stepSlowly = [&](double seconds) {
    for (double end = time + seconds; time < end;) {
      Step(0.02);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  };
  // The server has to have been slow for a while before the login comes. Bob is then held back
  // until WaitUntil() steps at the usual rate again.
  stepSlowly(2);
  TestPlayer& bob = Connect();
  SendLogin(bob, "bob");
  stepSlowly(10);
  EXPECT_TRUE(bob.IsAt("Waiting for server..."));
  EXPECT_FALSE(ServerShip("bob"));
  WaitUntil([&] { return bob.readyCount > 0; });
}

TEST_F(ServerLoginTest, NobodyLogsInBeforeTheSchemaIsComplete) {
  StopServer();
  DatabaseConnection(connectionString).Execute("RENAME TABLE guilds TO old_guilds");
  // A view has the name of the table but takes no new column, so the server cannot complete its
  // schema at startup.
  DatabaseConnection(connectionString).Execute("CREATE VIEW guilds AS SELECT id FROM old_guilds");
  LogCapture log;
  // StartServer() does not return before players are let in, so another thread has to remove the
  // obstacle. It waits for the log line, which proves that the server met it first.
  std::thread repair([&] {
    while (!log.Contains("nobody can log in yet"))
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    DatabaseConnection(connectionString).Execute("DROP VIEW guilds");
  });
  StartServer();  // waits until it lets players in
  repair.join();
  EXPECT_TRUE(log.Contains("AddColumnIfNotExists(guilds.name)"));
}
