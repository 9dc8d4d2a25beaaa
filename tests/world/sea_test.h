#pragma once
#include <gtest/gtest.h>

#include <deque>

#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "visibility/match_interest_management.h"
#include "world/ship_route_move.h"

// A server and players on the game's own seas, in one process and on a clock that the test moves.
// The server's world is the current one; a test that speaks for a client makes a WorldScope.
//
//   Sea sea;
//   World& client = sea.Join();            // has its ship in the middle of map 1-1
//   sea.Click(client, {5, 3});
//   sea.StepFor(4.5);
//   sea.ServerShip(client).GetObject().Position();
class Sea {
 public:
  explicit Sea(const std::vector<std::string>& scenes = {"world"}) {
    server.random = Random(1);
    server.LoadScenes(scenes);
    server.Create("SeaHarbour").Add<SeaHarbour>();
    NetServer::Current().SetInterest(&server.Create("Interest").Add<MatchInterestManagement>());
    NetServer::Current().makeTransport = [this] { return network.MakeServer(); };
    NetServer::Current().Start("127.0.0.1", 0);
    port = NetServer::Current().Port();
  }

  // A new client, which has its ship when this returns.
  World& Join(WorldSetup setup = {}) {
    World& client = clients.emplace_back(setup);
    client.random = Random(clients.size());
    WorldScope scope(client);
    client.LoadScenes({"world"});
    NetClient& net = NetClient::Current();
    net.makeTransport = [this] { return network.MakeClient(); };
    net.connected.Add(client.Create("SeaHarbour").Add<SeaHarbour>(),
                      [&net] { net.AskForPlayer(); });
    net.Connect("127.0.0.1", port);
    EXPECT_TRUE(Until([&] { return net.IsReady(); }));
    return client;
  }

  void Step(double seconds = 1 / 60.0) {
    time += seconds;
    server.Step(seconds);
    for (World& client : clients)
      if (&client != frozen) client.Step(seconds);
  }
  void StepFor(double seconds, auto&& afterEach) {
    for (double end = time + seconds - 0.001; time < end;) {
      Step();
      afterEach();
    }
  }
  void StepFor(double seconds) {
    StepFor(seconds, [] {});
  }
  // Steps until it holds, for ten seconds at most.
  bool Until(auto&& condition) {
    for (int i = 0; i < 600 && !condition(); ++i) Step();
    return condition();
  }
  // One client stands still for a while and then notices how much time has passed.
  void Freeze(World& client, double seconds) {
    frozen = &client;
    StepFor(seconds);
    frozen = nullptr;
    client.Step(seconds);
  }

  // The ship of `player` on the server, and as a client sees it (none if it doesn't).
  ShipRouteMove& ServerShip(World& player) {
    return *FindSpawned(NetIdOf(player))->Get<ShipRouteMove>();
  }
  ShipRouteMove* ShipSeenBy(World& client, World& player) {
    WorldScope scope(client);
    NetIdentity* identity = FindSpawned(NetIdOf(player));
    return identity ? identity->Get<ShipRouteMove>() : nullptr;
  }
  ShipRouteMove& OwnShip(World& player) { return *ShipSeenBy(player, player); }

  // As the player's mouse does it.
  void Click(World& player, Vec2 target) {
    WorldScope scope(player);
    OwnShip(player).OrderMove(target);
  }

  static Vec2 PlaceOf(const ShipRouteMove& ship) { return ship.GetObject().Position().XY(); }

  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  World server;
  WorldScope serverScope{server};
  std::deque<World> clients;

 private:
  struct SeaHarbour : NetworkManager {
    void OnPlayerRequest(Connection& connection) override {
      Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
      NetServer::Current().AddPlayer(connection, ship);
    }
  };
  static uint32_t NetIdOf(World& player) {
    WorldScope scope(player);
    return LocalPlayer()->NetId();
  }

  uint16_t port = 0;
  World* frozen = nullptr;
};
