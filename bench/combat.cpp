// What it costs the server when many players fight, without the network's own part:
//   combat [--players 200] [--seconds 20]
// Each player sees 20 ships, his own included, and fires at one of them whenever his cannons are
// loaded: first each at his own time, then all of them in the same frames.
#include <algorithm>
#include <cstdio>
#include <vector>

#include "allocations.h"
#include "arguments.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/clock.h"
#include "engine/colliders.h"
#include "fleet.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"

namespace {
constexpr int reloadFrames = 150;
constexpr double frame = 1 / 60.0;
constexpr char ammo[] = "ammo_explosive";

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    const Vec3 middle = MapZoneManager::GetMapBounds("2-1")->WorldBounds().center;
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), middle);
    NetServer::Current().AddPlayer(connection, ship);
    ship.Get<MapZoneManager>()->currentMapId = "2-1";
    auto& health = *ship.Get<PlayerHealth>();
    health.hp = health.maxHp = 2'000'000'000;
    auto& bag = *ship.Get<PlayerInventory>();
    bag.AddToActive("cannon_50pound", 25);
    bag.AddAmmo(ammo, 1'000'000'000);
  }
};

struct Figures {
  double median, busiest;  // milliseconds; the busiest frame between two volleys of a ship
  double volleys;          // a second, of all players
  double allocations;      // of memory, for each volley
};
double MedianOf(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}
}  // namespace

int main(int, char** argv) {
  int players = 200;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  Fleet<Shipyard> fleet(players);
  World& server = fleet.server;
  auto& clients = fleet.clients;

  // Whoever's turn it is fires at the next ship that he sees.
  const auto fire = [](World& client) {
    WorldScope clientScope(client);
    if (!IsClientReady()) return;
    const uint32_t own = LocalPlayer()->NetId();
    NetIdentity* target = FindSpawned(own + 1);
    if (!target) target = FindSpawned(own - 1);
    if (target) LocalPlayer()->Get<NpcClickAttack>()->CmdAttackPlayer(target, ammo);
  };
  const auto countRounds = [&] {
    int64_t rounds = 0;
    server.ForEach<PlayerInventory>(
        [&](const PlayerInventory& bag) { rounds += bag.GetAmmoCount(ammo); });
    return rounds;
  };
  const auto run = [&](bool areTogether) {
    int64_t rounds = 0;
    long allocated = 0;
    std::vector<double> busy, busiest;
    const int frames = int(seconds / frame), warmUp = 2 * reloadFrames;
    for (int i = 0; i < warmUp + frames; ++i) {
      for (int k = 0; k < players; ++k)
        if ((i + (areTogether ? 0 : k)) % (reloadFrames + 1) == 0) fire(clients[size_t(k)]);
      for (World& client : clients) client.Step(frame);
      fleet.time += frame;
      if (i == warmUp) rounds = countRounds();
      allocations = 0;
      Stopwatch watch;
      server.Step(frame);
      if (i < warmUp) continue;
      busy.push_back(watch.Milliseconds());
      allocated += allocations;
    }
    for (size_t i = 0; i + reloadFrames < busy.size(); i += reloadFrames + 1)
      busiest.push_back(*std::max_element(&busy[i], &busy[i] + reloadFrames + 1));
    const double volleys = double(rounds - countRounds()) / 25;
    return Figures{MedianOf(busy), MedianOf(busiest), volleys / seconds,
                   double(allocated) / volleys};
  };
  const Figures spread = run(false), together = run(true);
  std::printf(
      "players=%d volleys_s=%.0f busy_ms_p50=%.3f busy_ms_all_fire=%.3f "
      "allocations_per_volley=%.2f\n",
      players, spread.volleys, spread.median, together.busiest, spread.allocations);
}
