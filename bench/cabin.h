#pragma once
#include <SDL.h>
#include <time.h>

#include <algorithm>
#include <cstdio>
#include <vector>

#include "allocations.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/input.h"
#include "engine/ui/rect_transform.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"

// The program's own definition goes before the library's: nothing is drawn.
extern "C" int SDL_RenderGeometry(SDL_Renderer*, SDL_Texture*, const SDL_Vertex*, int, const int*,
                                  int) {
  return 0;
}

// A window, the button that opens it, and its tabs.
struct Menu {
  const char *name, *opener;
  std::vector<const char*> tabs;
};

// A player's client in full HD, to measure what its menus cost its processor without the drawing
// library: the longest frame in which a window opens or changes its tab, and what an open one adds
// to each frame while nothing changes. The shipyard gives the player a ship.
template <class Shipyard>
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
    own.connected.Add(client.Create("Network").template Add<NetworkManager>(),
                      [&] { own.AskForPlayer(); });
    own.Connect("127.0.0.1", port);
    for (int i = 0; i < 180; ++i) Step();
  }

  void Measure(const Menu& menu) {
    const Cost idle = Rest();
    std::printf("%s: opens in %.1f ms\n", menu.name, Click(menu.opener));
    Report("first tab", idle);
    for (const char* tab : menu.tabs) {
      std::printf("  %s: shown in %.1f ms\n", tab, Click(tab));
      Report("then", idle);
    }
    Click(menu.opener);
    Report("closed", idle);
    std::printf("  opens again in %.1f ms\n", Click(menu.opener));
    Click(menu.opener);
  }

 private:
  static constexpr double frame = 1 / 60.0;

  static double Milliseconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
  }
  double Step() {
    time += frame;
    server.Step(frame);
    allocations = 0;
    const double start = Milliseconds();
    client.Step(frame);
    return Milliseconds() - start;
  }
  double Click(const char* button) {
    {
      WorldScope scope(client);
      Input::Get().Click(
          client.FindAny(button)->template Get<RectTransform>()->ScreenBounds().Center());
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
    std::ranges::nth_element(busy, busy.begin() + 150);
    return {busy[150], double(allocated) / 300};
  }
  void Report(const char* what, const Cost& idle) {
    const auto [now, allocated] = Rest();
    std::printf("  %s: %+.2f ms a frame, %+.1f allocations\n", what, now - idle.milliseconds,
                allocated - idle.allocations);
  }

  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  World server, client{WorldSetup{.headless = false}};
  WorldScope serverScope{server};
};
