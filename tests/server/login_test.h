#pragma once
#include <filesystem>
#include <list>

#include "engine/digest.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_line.h"
#include "persistence/database_manager.h"
#include "persistence/test_database.h"
#include "protocol/game_version.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"
#include "server/server_manager.h"
#include "world/ship_route_move.h"

// A player's program, as far as the server knows it. It keeps what the server has told it.
struct TestPlayer {
  explicit TestPlayer(MemoryNetwork& network, WorldSetup setup = {}) : world(std::move(setup)) {
    WorldScope scope(world);
    world.LoadScenes({"world"});
    NetClient& net = NetClient::Current();
    net.makeTransport = [&network] { return network.MakeClient(); };
    net.Handle<NonceResponseMessage>([this](auto& message) { nonce = *message.nonce; });
    net.Handle<LoginResponseMessage>([this](auto& answer) { answers.push_back(*answer.message); });
    net.Handle<RegisterResponseMessage>(
        [this](auto& answer) { answers.push_back(*answer.message); });
    net.Handle<RespawnResponseMessage>(
        [this](auto& answer) { answers.push_back(*answer.message); });
    net.Handle<LoadingProgressMessage>([this](auto& message) {
      progress.push_back(message.progress);
      statuses.push_back(*message.status);
    });
    net.Handle<PlayerDataReadyMessage>([this](auto&) { ++readyCount; });
    net.Handle<LogoutCountdownMessage>([this](auto& m) { countdown.push_back(m.seconds); });
    net.Handle<PlayerDeathMessage>([this](auto& m) { sunkBy = m.attackerName.value_or(""); });
    net.Connect("127.0.0.1", 7777);
  }

  template <class M>
  void Send(const M& message) {
    WorldScope scope(world);
    NetClient::Current().Send(message);
  }
  void SendLogin(const std::string& name, const std::string& password) {
    const std::string hash = ToHex(Sha256(password));
    Send(LoginMessage{name, hash, ToHex(Sha256(hash + nonce)), gameVersion});
  }
  void Disconnect() {
    WorldScope scope(world);
    NetClient::Current().Disconnect();
  }
  bool IsConnected() {
    WorldScope scope(world);
    return NetClient::Current().IsConnected();
  }
  // The own ship as this player sees it, or somebody else's by its name. None if it is out of
  // sight.
  ShipRouteMove* Ship(const std::string& name = "") {
    WorldScope scope(world);
    ShipRouteMove* found = nullptr;
    world.ForEach<ShipRouteMove>([&](ShipRouteMove& ship) {
      if (name.empty() ? ship.IsLocalPlayer() : ship.playerName == name) found = &ship;
    });
    return found;
  }
  bool WasTold(const std::string& text) const {
    return std::find(answers.begin(), answers.end(), text) != answers.end();
  }

  bool IsAt(const std::string& status) const {
    return !statuses.empty() && statuses.back() == status;
  }

  std::string nonce, sunkBy;
  std::vector<std::string> answers, statuses;
  std::vector<float> progress;
  std::vector<int> countdown;
  int readyCount = 0;
  World world;
};

// The whole game server with a database of its own, and players who register, log in and leave, in
// one process and on a clock that the test moves.
//
//   TestPlayer& bob = LogIn("bob");   // has an account and a ship when this returns
//   StepFor(90);
//   ServerShip("bob")                 // none once it has left the world
class GameServerTest : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    if (IsSkipped()) return;
    MakeWebTables();
    dataFolder = std::filesystem::temp_directory_path() / ("tidewake-" + std::to_string(getpid()));
    setenv("XDG_DATA_HOME", dataFolder.c_str(), true);
    line.emplace(connectionString);
    setenv("GAME_DB_CONNECTION", line->connectionString.c_str(), true);
    StartServer();
  }
  void TearDown() override {
    players.clear();
    StopServer();
    line.reset();
    std::filesystem::remove_all(dataFolder);
    unsetenv("XDG_DATA_HOME");
    DatabaseTest::TearDown();
  }

  void StartServer() {
    LoadServer();
    WaitUntil([&] { return server->FindFirst<ServerManager>()->IsReady(); });
  }
  void LoadServer() {
    server.emplace();
    scope.emplace(*server);
    NetServer::Current().makeTransport = [this] {
      auto made = network.MakeServer();
      transport = made.get();
      return made;
    };
    server->LoadScenes({"world", "server"});
    server->Destroy(server->FindAny("Spawners"));  // a test puts into the sea what it needs
  }
  void StopServer() {
    if (!server) return;
    server->Quit();
    scope.reset();
    server.reset();
  }

  void Step(double seconds = 1 / 60.0) {
    time += seconds;
    if (server) server->Step(seconds);
    for (TestPlayer& player : players) player.world.Step(seconds);
  }
  void StepFor(double seconds) {
    for (double end = time + seconds - 0.001; time < end;) Step();
  }
  void WaitUntil(auto&& condition, std::source_location line = std::source_location::current()) {
    StepUntil(condition, line, [this] { Step(); });
  }

  TestPlayer& Connect(WorldSetup setup = {}) {
    TestPlayer& player = players.emplace_back(network, std::move(setup));
    WaitUntil([&] { return player.IsConnected(); });
    return player;
  }
  // Waits for a nonce and sends the login; doesn't wait for the answer.
  void SendLogin(TestPlayer& player, const std::string& name,
                 const std::string& password = "secret") {
    player.nonce.clear();
    player.Send(NonceRequestMessage{name});
    WaitUntil([&] { return !player.nonce.empty(); });
    player.SendLogin(name, password);
  }
  void CreateAccount(const std::string& name, const std::string& password = "secret") {
    const auto result = RegisterAccount(connectionString, name, "", ToHex(Sha256(password)));
    ASSERT_TRUE(result.success || result.error == "exists") << result.error;
  }
  TestPlayer& LogIn(const std::string& name, WorldSetup setup = {}) {
    CreateAccount(name);
    TestPlayer& player = Connect(std::move(setup));
    SendLogin(player, name);
    WaitUntil([&] { return player.readyCount > 0; });
    return player;
  }
  // The player's program ends without a word. The server notices that after 15 seconds.
  void PullThePlug(TestPlayer& player) {
    players.remove_if([&](TestPlayer& other) { return &other == &player; });
    StepFor(16);
  }
  template <class T>
  T Stored(const std::string& column, const std::string& name) {
    return *DatabaseConnection(connectionString)
                .SelectValue<T>("SELECT " + column +
                                    " FROM player_data JOIN accounts ON "
                                    "accounts.id=player_id WHERE username=@n",
                                {{"n", name}});
  }

  ShipRouteMove* ServerShip(const std::string& name) {
    ShipRouteMove* found = nullptr;
    server->ForEach<ShipRouteMove>([&](ShipRouteMove& ship) {
      if (ship.playerName == name) found = &ship;
    });
    return found;
  }

  std::optional<DatabaseLine> line;  // of the server to its database; a test may cut it
  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  ServerTransport* transport = nullptr;  // of the server
  std::optional<World> server;
  std::optional<WorldScope> scope;
  std::list<TestPlayer> players;

 private:
  std::filesystem::path dataFolder;
};
