// What it costs the server when many players sail at once, without the network's own part:
//   sailing [--players 500] [--seconds 20]
// Each player sees 20 ships, its own included, and sets a new course every five seconds.
#include <algorithm>
#include <cstdio>
#include <vector>

#include "arguments.h"
#include "engine/clock.h"
#include "fleet.h"
#include "world/ship_route_move.h"

namespace {
constexpr double frame = 1 / 60.0;

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    NetServer::Current().AddPlayer(connection, ship);
  }
};
}  // namespace

int main(int, char** argv) {
  int players = 500;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  Fleet<Shipyard> fleet(players);
  World& server = fleet.server;
  auto& clients = fleet.clients;

  std::vector<double> busy;
  double sailing = 0;
  for (int i = 0; i * frame < seconds + 5; ++i) {
    fleet.time += frame;
    Stopwatch watch;
    server.Step(frame);
    if (i * frame >= 5) busy.push_back(watch.Milliseconds());
    for (size_t k = 0; k < clients.size(); ++k) {
      World& client = clients[k];
      client.Step(frame);
      WorldScope clientScope(client);
      if (!IsClientReady()) continue;
      auto* ship = LocalPlayer()->Get<ShipRouteMove>();
      sailing += i * frame >= 5 && ship->IsMovingForVisual();
      if ((size_t(i) + k) % 300 != 0) continue;
      ship->OrderMove({client.random.Float(-28, 28), client.random.Float(-28, 28)});
    }
  }
  std::sort(busy.begin(), busy.end());
  std::printf("%d players, %.0f sailing: busy %.2f ms a frame (median), %.2f ms (99 %%)\n", players,
              sailing / double(busy.size()), busy[busy.size() / 2], busy[busy.size() * 99 / 100]);
}
