// What a player's menus cost, in full HD, without the drawing library: the longest frame in which a
// window opens or changes its tab, and what an open one adds to each frame while nothing changes.
// Then what it costs the server when many players move things as fast as they may:
//   menus [players 200] [seconds 20]
#include <dlfcn.h>
#include <time.h>

#include <SDL.h>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <vector>

#include "client/menus/crew_menu_ui.h"
#include "client/menus/ship_menu_ui.h"
#include "engine/clock.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/input.h"
#include "engine/ui/rect_transform.h"
#include "fleet.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

static long allocations = 0;

[[gnu::noinline]] void* operator new(size_t size) {
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

// The program's own definition goes before the library's.
extern "C" int SDL_RenderGeometry(SDL_Renderer*, SDL_Texture*, const SDL_Vertex*, int, const int*,
                                  int) {
  return 0;
}

namespace {
constexpr double frame = 1 / 60.0;

// A window, the button that opens it, and its tabs.
struct Menu {
  const char *name, *opener;
  std::vector<const char*> tabs;
};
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

double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

double MedianOf(std::vector<double>& values) {
  std::ranges::nth_element(values, values.begin() + long(values.size() / 2));
  return values[values.size() / 2];
}

// The client of a player who owns everything.
class Cabin {
 public:
  Cabin() {
    server.LoadScenes({"world"});
    server.Create("Shipyard").Add<Shipyard>();
    NetServer& net = NetServer::Current();
    net.makeTransport = [this] { return network.MakeServer(); };
    net.Start("127.0.0.1", 0);
    const uint16_t port = net.Port();

    WorldScope scope(client);
    Stage::Get().Open(Screen::InMemory(1920, 1080));
    client.LoadScenes({"world", "client"});
    client.Destroy(client.FindAny("LoginCanvas"));
    NetClient& own = NetClient::Current();
    own.makeTransport = [this] { return network.MakeClient(); };
    own.connected.Add(client.Create("Network").Add<NetworkManager>(), [&] { own.AskForPlayer(); });
    own.Connect("127.0.0.1", port);
    for (int i = 0; i < 180; ++i) Step();
  }

  void Measure(const Menu& menu) {
    const auto [idle, idleAllocations] = Rest();
    std::printf("%s: opens in %.1f ms\n", menu.name, Click(menu.opener));
    Report("first tab", idle, idleAllocations);
    for (const char* tab : menu.tabs) {
      std::printf("  %s: shown in %.1f ms\n", tab, Click(tab));
      Report("", idle, idleAllocations);
    }
    Click(menu.opener);
    Report("closed", idle, idleAllocations);
  }

 private:
  double Step() {
    time += frame;
    server.Step(frame);
    allocations = 0;
    const double start = Milliseconds();
    client.Step(frame);
    return Milliseconds() - start;
  }
  // The longest of the frames that follow.
  double Click(const char* button) {
    {
      WorldScope scope(client);
      Input::Get().Click(client.FindAny(button)->Get<RectTransform>()->ScreenBounds().Center());
    }
    double longest = 0;
    for (int i = 0; i < 10; ++i) longest = std::max(longest, Step());
    return longest;
  }
  struct Cost {
    double milliseconds, allocations;
  };
  Cost Rest() {
    for (int i = 0; i < 60; ++i) Step();
    std::vector<double> busy;
    long allocated = 0;
    for (int i = 0; i < 300; ++i) {
      busy.push_back(Step());
      allocated += allocations;
    }
    return {MedianOf(busy), double(allocated) / 300};
  }
  void Report(const char* what, double idle, double idleAllocations) {
    const auto [now, allocated] = Rest();
    std::printf("  %s: %+.2f ms a frame, %+.1f allocations\n", *what ? what : "then", now - idle,
                allocated - idleAllocations);
  }

  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  World server, client{WorldSetup{.headless = false}};
  WorldScope serverScope{server};
};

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

int main(int argc, char** argv) {
  {
    Cabin cabin;
    for (const Menu& menu : menus) cabin.Measure(menu);
  }
  MoveThings(argc > 1 ? std::atoi(argv[1]) : 200, argc > 2 ? std::atof(argv[2]) : 20);
}
