// What it costs when everybody talks: the server and the line to a client, and a client's windows.
//   social [players 500] [seconds 20]
// Each player says 40 characters every two seconds. One of them has a screen of full HD; what it
// costs is the processor time of its main thread without the drawing library.
#include <SDL.h>
#include <time.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "client/hud/lookbook_ui.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "fleet.h"
#include "net/record.h"
#include "protocol/chat_messages.h"
#include "social/chat_system.h"
#include "social/chat_ui.h"
#include "world/ship_route_move.h"

// The program's own definition goes before the library's: nothing is drawn.
extern "C" int SDL_RenderGeometry(SDL_Renderer*, SDL_Texture*, const SDL_Vertex*, int, const int*,
                                  int) {
  return 0;
}

namespace {
constexpr double frame = 1 / 60.0;

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    auto& identity = *ship.Get<ShipRouteMove>();
    const int number = int(connection.id);
    identity.SetPlayerInfo("Captain" + std::to_string(number), number);
    identity.SetGuildTag("SEA");
    NetServer::Current().AddPlayer(connection, ship);
  }
};

double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

void Print(const char* what, std::vector<double>& busy) {
  std::sort(busy.begin(), busy.end());
  std::printf("%s: %.2f ms a frame (median), %.2f ms (99 %%), %.2f ms (most)\n", what,
              busy[busy.size() / 2], busy[busy.size() * 99 / 100], busy.back());
  busy.clear();
}

struct Party : Fleet<Shipyard> {
  explicit Party(int players) : Fleet<Shipyard>(players - 1) {
    server.Create("Chat").Add<ChatSystem>();
    WorldScope scope(captain);
    Stage::Get().Open(Screen::InMemory(1920, 1080));
    captain.LoadScenes({"world", "client"});
    captain.Destroy(captain.FindAny("LoginCanvas"));
    NetClient& own = NetClient::Current();
    own.makeTransport = [this] { return network.MakeClient(); };
    own.connected.Add(captain.Create("Network").Add<NetworkManager>(),
                      [&own] { own.AskForPlayer(); });
    own.Connect("127.0.0.1", NetOf(server).Port());
  }
  static NetServer& NetOf(World& world) {
    WorldScope scope(world);
    return NetServer::Current();
  }

  void Step() {
    time += frame;
    double start = Milliseconds();
    server.Step(frame);
    serverBusy.push_back(Milliseconds() - start);
    for (size_t i = 0; i < clients.size(); ++i) {
      clients[i].Step(frame);
      if ((server.frame + i) % 120 != 0) continue;
      WorldScope scope(clients[i]);
      NetClient::Current().Send(
          ChatSendMessage{"Forty characters about the sea and ships", ChatChannel::Chat});
    }
    start = Milliseconds();
    captain.Step(frame);
    captainBusy.push_back(Milliseconds() - start);
  }
  void StepFor(double seconds) {
    for (double end = time + seconds; time < end;) Step();
  }
  uint64_t Received() {
    WorldScope scope(clients.front());
    return NetClient::Current().BytesReceived();
  }

  World captain{WorldSetup{.headless = false}};
  std::vector<double> serverBusy, captainBusy;
};
}  // namespace

int main(int argc, char** argv) {
  const int players = argc > 1 ? std::atoi(argv[1]) : 500;
  const double seconds = argc > 2 ? std::atof(argv[2]) : 20;
  Party party(players);
  party.StepFor(5);
  party.serverBusy.clear();
  party.captainBusy.clear();

  const uint64_t before = party.Received();
  party.StepFor(seconds);
  std::printf("%d players talk: %.1f KB a second to each\n", players,
              double(party.Received() - before) / 1000 / seconds);
  Print("Server", party.serverBusy);
  Print("Client without windows", party.captainBusy);
  {
    WorldScope scope(party.captain);
    party.captain.FindFirst<ChatUI>()->ToggleChat();
  }
  party.StepFor(seconds);
  Print("With the chat", party.captainBusy);
  for (int i = 0; i < 200; ++i) {
    WorldScope scope(party.captain);
    if (i == 0) party.captain.FindFirst<ChatUI>()->ToggleChat();
    LookbookUI::LogLoot("You have sunk Coalbrow's Pirates, and receive 1,250 gold 12 pearls");
  }
  {
    WorldScope scope(party.captain);
    party.captain.FindFirst<LookbookUI>()->Toggle();
  }
  for (double end = party.time + seconds; party.time < end; party.StepFor(0.5)) {
    WorldScope scope(party.captain);
    LookbookUI::LogAnnouncement("Not enough gold/pearls!");
    LookbookUI::LogLoot("You receive 1,700 experience points");
  }
  Print("With the message log", party.captainBusy);
}
