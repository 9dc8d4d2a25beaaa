// What a player's menus cost, in full HD, without the drawing library: the longest frame in which a
// window opens or changes its tab, and what an open one adds to each frame while nothing changes.
// Then what it costs the server when many players move things as fast as they may:
//   menus [--players 200] [--seconds 20]
#include "arguments.h"
#include "cabin.h"
#include "client/menus/crew_menu_ui.h"
#include "client/menus/ship_menu_ui.h"
#include "engine/clock.h"
#include "fleet.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

namespace {
constexpr double frame = 1 / 60.0;

const Menu menus[] = {
    {"Ship menu", "Inventory", {"Tab_Equipment", "SubTab_Sails", "Tab_Depot", "Tab_Booster"}},
    {"Crew menu", "Crew", {"SubTab_CrewEquipment"}},
    {"Settings", "settings", {"TabControls", "TabSound", "TabGraphics"}},
};

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    ship.Get<ShipRouteMove>()->SetPlayerInfo("Gull", 7);
    auto& bag = *ship.Get<PlayerInventory>();
    for (const char* cannon : {"cannon_30pound", "cannon_50pound"}) {
      bag.AddToActive(cannon, 10);
      bag.AddToStorage(cannon, 100);
    }
    bag.AddSailToStorage("sail_small", 10);
    bag.AddBooster("booster_gunner", 1);
    bag.AddPirates(300);
    bag.AddPirates(100, true);
    bag.MoveAllPiratesToEquipped();
    bag.AddCrewEquip("crew_dagger", 10);
    NetServer::Current().AddPlayer(connection, ship);
    auto& fleet = *ship.Get<PlayerElite>();
    for (const EliteDef& def : EliteDef::GetAll()) fleet.UnlockElite(def.eliteLevel);
  }
};

double MedianOf(std::vector<double>& values) {
  std::ranges::nth_element(values, values.begin() + long(values.size() / 2));
  return values[values.size() / 2];
}

void MoveThings(int players, double seconds) {
  Fleet<Shipyard> fleet(players);
  std::vector<double> busy;
  for (int i = 0; i * frame < seconds + 5; ++i) {
    fleet.time += frame;
    const Stopwatch watch;
    fleet.server.Step(frame);
    if (i * frame >= 5) busy.push_back(watch.Milliseconds());
    for (size_t k = 0; k < fleet.clients.size(); ++k) {
      World& client = fleet.clients[k];
      client.Step(frame);
      WorldScope scope(client);
      if (!IsClientReady() || (size_t(i) + k) % 91 != 0) continue;  // 1.5 seconds
      const auto& captain = *LocalPlayer()->Get<ShipMenuUI>();
      const auto& crew = *LocalPlayer()->Get<CrewMenuUI>();
      (i / 91 % 2 ? captain.CmdEquipAllCannons : captain.CmdEjectAllCannons)();
      (i / 91 % 2 ? crew.CmdEquipAllPirates : crew.CmdEjectAllPirates)();
    }
  }
  std::printf("%d players who move things: server busy %.2f ms a frame (median)\n", players,
              MedianOf(busy));
}
}  // namespace

int main(int, char** argv) {
  int players = 200;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  {
    Cabin<Shipyard> cabin;
    for (const Menu& menu : menus) cabin.Measure(menu);
  }
  MoveThings(players, seconds);
}
