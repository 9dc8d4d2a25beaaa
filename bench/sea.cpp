// What the life of the sea costs the server while players sail, without the network's own part:
//   sea [--players 200] [--seconds 20]
// The players sail on ten of the maps and set a new course every five seconds, first alone and then
// among the ships, animals and flotsam of the real game. Then they rest in peace, which tells what
// a ship costs those who see it, and at last they leave.
#include <algorithm>
#include <cstdio>
#include <deque>
#include <vector>

#include "arguments.h"
#include "engine/clock.h"
#include "engine/colliders.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"
#include "world/ship_route_move.h"

namespace {
// The simulated length of a step. It is also handed to Step() as the time passed, so the figures
// do not depend on how fast this machine runs the loop.
constexpr double frame = 1 / 60.0;
constexpr size_t sailedMaps = 10;

// Two numbers share one leading figure: 0 gives 1-1, 1 gives 1-2, 2 gives 2-1 and 9 gives 5-2.
std::string MapId(size_t number) {
  return std::to_string(number / 2 % 10 + 1) + (number % 2 ? "-2" : "-1");
}

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    NetServer::Current().AddPlayer(connection, ship);
    // Ships are dealt out in turn, so 200 players make 20 on each of the ten maps.
    const std::string map = MapId(ships++ % sailedMaps);
    const Vec2 place = MapZoneManager::RandomPlaceOn(map);
    ship.Get<MapZoneManager>()->ServerTeleportToMap(map, place.x, place.y);
  }
  size_t ships = 0;
};

class Sea {
 public:
  explicit Sea(int players) {
    server.LoadScenes({"world", "server/population"});
    // Switched off before the first step, so that the first measurement has the players alone.
    // Populate() turns them on again.
    server.FindAny("Spawners")->SetActive(false);
    server.Create("Shipyard").Add<Shipyard>();
    NetServer& net = NetServer::Current();
    net.makeTransport = [this, players] { return network.MakeServer(players); };
    net.Start("127.0.0.1", 0);
    for (int i = 0; i < players; ++i) {
      // A deque leaves its elements where they are when it grows, so references to earlier worlds,
      // and to what lives in them, stay good.
      World& client = clients.emplace_back();
      // Current() and the like answer for the world in scope. When this scope ends, the server's
      // world is the current one again.
      WorldScope clientScope(client);
      client.LoadScenes({"world"});
      NetClient& own = NetClient::Current();
      own.makeTransport = [this] { return network.MakeClient(); };
      own.connected.Add(client.Create("Network").Add<NetworkManager>(),
                        [&own] { own.AskForPlayer(); });
      own.Connect("127.0.0.1", net.Port());
    }
  }

  void Populate() { server.FindAny("Spawners")->SetActive(true); }
  void Rest() {
    doPlayersSail = false;
    server.ForEach<NpcShip>([](NpcShip& ship) {
      ship.autoAggroOnProximity = false;
      ship.ServerClearAggroState();
    });
  }
  size_t ObjectCount() const { return NetServer::Current().objects.Count(); }

  struct Figures {
    double median = 0, slow = 0;    // milliseconds
    double bytes = 0, watched = 0;  // received; seconds for which a client saw a ship under way
  };
  Figures Run(double seconds) {
    // Starts at minus the total so far. Adding the later total leaves what came in between: -500 +
    // 800 is 300.
    Figures figures{.bytes = -double(BytesReceived())};
    std::vector<double> busy;
    // Counts steps and not real time: 20 seconds are about 1200 steps, however long they take.
    while (double(busy.size()) * frame < seconds) {
      busy.push_back(Step());
      for (World& client : clients)
        client.ForEach<NpcRouteMove>(
            [&](const NpcRouteMove& ship) { figures.watched += ship.IsMovingForVisual() * frame; });
    }
    figures.bytes += double(BytesReceived());
    std::sort(busy.begin(), busy.end());
    // There must be at least one step, so seconds has to be above zero. Of 1200 sorted values this
    // takes number 600, and the next line number 1188.
    figures.median = busy[busy.size() / 2];
    figures.slow = busy[busy.size() * 99 / 100];
    return figures;
  }

  void Empty() {
    for (World& client : clients) {
      WorldScope scope(client);
      NetClient::Current().Disconnect();
    }
    // The server needs some steps to notice the farewells, and the clients must still exist to
    // send them.
    Run(1);
    clients.clear();
  }

 private:
  // Only the server's step is timed. The clients run afterwards, outside the returned figure.
  double Step() {
    // The network reads this clock through its lambda, so it moves on before anyone steps.
    time += frame;
    Stopwatch watch;
    server.Step(frame);
    const double busy = watch.Milliseconds();
    ++frames;
    for (size_t i = 0; i < clients.size(); ++i) {
      World& client = clients[i];
      client.Step(frame);
      WorldScope clientScope(client);
      // 300 frames are five seconds. Adding i spreads the orders, so up to 300 players never set a
      // course in the same frame.
      if (!doPlayersSail || !IsClientReady() || (frames + i) % 300 != 0) continue;
      LocalPlayer()->Get<ShipRouteMove>()->OrderMove(
          MapZoneManager::RandomPlaceOn(MapZoneManager::LocalPlayerMapId()));
    }
    return busy;
  }
  uint64_t BytesReceived() {
    uint64_t sum = 0;
    for (World& client : clients) {
      WorldScope scope(client);
      sum += NetClient::Current().BytesReceived();
    }
    return sum;
  }

  double time = 0;
  size_t frames = 0;
  bool doPlayersSail = true;
  // Members are destroyed from the last to the first: the clients go before the server, and both
  // before the network and the clock it reads.
  MemoryNetwork network{[this] { return time; }};
  World server;
  WorldScope scope{server};
  std::deque<World> clients;
};
}  // namespace

int main(int, char** argv) {
  int players = 200;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  Sea sea(players);
  // The result is dropped: these seconds let the players connect and get under way.
  sea.Run(5);
  const auto alone = sea.Run(seconds);
  sea.Populate();
  sea.Run(15);
  // One object for each player is taken off, which supposes that all have their ships by now.
  const size_t inhabitants = sea.ObjectCount() - size_t(players);
  const auto together = sea.Run(seconds);
  sea.Rest();
  sea.Run(40);  // until the last one has arrived
  const auto atRest = sea.Run(seconds);
  sea.Empty();
  const auto empty = sea.Run(seconds);
  // The last figure divides what all clients received by the seconds of ships seen under way. A
  // client that sees three moving ships for ten seconds adds 30 to the divisor.
  std::printf(
      "players=%d inhabitants=%zu busy_ms_p50=%.3f busy_ms_p99=%.3f players_alone_ms_p50=%.3f "
      "players_alone_ms_p99=%.3f empty_ms_p50=%.3f ship_bytes_s=%.0f\n",
      players, inhabitants, together.median, together.slow, alone.median, alone.slow, empty.median,
      atRest.bytes / atRest.watched);
}
