// What the hall of fame costs the server when everybody asks for his own rank again and again,
// among many accounts, and what the rankings' windows cost a client:
//   rankings [players 500] [accounts 100000] [seconds 60]
// The time of a frame is what its main thread works, without the drawing library. Without
// GAME_DB_CONNECTION there is a database for the occasion.
#include <SDL.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "engine/clock.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/frame_pacer.h"
#include "engine/text.h"
#include "fleet.h"
#include "net/record.h"
#include "own_database.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "protocol/ranking_messages.h"
#include "rankings/battle_points_panel_ui.h"
#include "rankings/battle_points_system.h"
#include "rankings/hall_of_fame_system.h"
#include "rankings/hall_of_fame_ui.h"
#include "world/ship_identity.h"

// The program's own definition goes before the library's: nothing is drawn.
extern "C" int SDL_RenderGeometry(SDL_Renderer*, SDL_Texture*, const SDL_Vertex*, int, const int*,
                                  int) {
  // Zero is SDL's sign of success, so callers carry on as if the triangles had been drawn.
  return 0;
}

namespace {
// At 60 frames a second each client asks every 1.5 seconds.
constexpr int framesBetweenQuestions = 90;

// The connection's number becomes the player's id, so every client asks about a different player.
struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    ship.Get<ShipIdentity>()->SetPlayerInfo("Captain", int(connection.id));
    NetServer::Current().AddPlayer(connection, ship);
  }
};

// The accounts go in first, because the second statement takes its player ids from them. The count
// is part of the sequence table's name: 100000 accounts are read from seq_1_to_100000.
void FillDatabase(const std::string& connectionString, int accounts) {
  EnsureTables(connectionString);
  DatabaseConnection db(connectionString);
  db.Execute(
      "INSERT INTO accounts (username, password) SELECT CONCAT('captain', seq), '' FROM "
      "seq_1_to_" +
      std::to_string(accounts));
  db.Execute(
      "INSERT INTO player_data (player_id, exp, npc_kills, pvp_damage_total, player_level, "
      "battle_points) SELECT id, RAND() * 1000000, RAND() * 1000, RAND() * 100000000, "
      "1 + RAND() * 9, RAND() * 1500000 FROM accounts");
}

// This clock stands still while the thread sleeps or waits for a processor, so waiting for the
// database isn't counted. Only differences between two readings mean anything.
double ProcessorMilliseconds() {  // of this thread
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

// Words 14 and 15 of the line are the ticks spent in the program and in the kernel on its behalf.
// At 100 ticks a second, 200 and 50 of them make 2.5 seconds. All threads of the database are
// included, so it can use more than one core's worth.
double DatabaseSeconds(const std::string& connectionString) {  // that its processor has worked
  std::ifstream figures(Concat("/proc/", DatabaseProcess(connectionString), "/stat"));
  std::string word;
  double ticks = 0;
  for (int i = 1; i <= 15 && figures >> word; ++i)
    if (i >= 14) ticks += std::atof(word.c_str());
  return ticks / double(sysconf(_SC_CLK_TCK));
}

// Brings in one more client, this one with a screen in memory and the real windows. The port is
// read before captain becomes the current world. The login window is removed, and the player is
// asked for as soon as the connection stands.
void Join(Fleet<Shipyard>& fleet, World& captain) {
  const uint16_t port = NetServer::Current().Port();
  WorldScope scope(captain);
  Stage::Get().Open(Screen::InMemory(1920, 1080));
  captain.LoadScenes({"world", "client"});
  captain.Destroy(captain.FindAny("LoginCanvas"));
  NetClient& own = NetClient::Current();
  // Has to be set before Connect. It keeps a reference to the fleet, which therefore must outlive
  // the captain's connection.
  own.makeTransport = [&fleet] { return fleet.network.MakeClient(); };
  own.connected.Add(captain.Create("Network").Add<NetworkManager>(),
                    [&own] { own.AskForPlayer(); });
  own.Connect("127.0.0.1", port);
}

// Takes a copy, so sorting leaves the caller's values in their order. Of 600 values it prints
// entries 300, 594 and 599; of none it prints nothing.
void Print(const char* what, std::vector<double> values, const char* unit) {
  std::sort(values.begin(), values.end());
  if (values.empty()) return;
  std::printf("%s: %.2f %s (median), %.2f (99 %%), %.2f (most)\n", what, values[values.size() / 2],
              unit, values[values.size() * 99 / 100], values.back());
}
}  // namespace

int main(int argc, char** argv) {
  // Returns only when GAME_DB_CONNECTION is set, so the pointer read next isn't null.
  EnsureDatabase(argv);
  const char* database = std::getenv("GAME_DB_CONNECTION");
  const int players = argc > 1 ? std::atoi(argv[1]) : 500;
  const int accounts = argc > 2 ? std::atoi(argv[2]) : 100'000;
  const double seconds = argc > 3 ? std::atof(argv[3]) : 60;
  FillDatabase(database, accounts);

  Fleet<Shipyard> fleet(players);
  fleet.server.Create("DatabaseManager").Add<DatabaseManager>();
  fleet.server.Create("HallOfFame").Add<HallOfFameSystem>();
  fleet.server.Create("BattlePoints").Add<BattlePointsSystem>();
  std::vector<Stopwatch> asked(fleet.clients.size());
  std::vector<double> busy, answers;
  for (size_t i = 0; i < asked.size(); ++i) {
    WorldScope scope(fleet.clients[i]);
    // Each handler needs its own i, so that is copied. The vectors are held by reference: asked
    // must keep its size from here on.
    NetClient::Current().Handle<HallOfFameMyRankResponseMessage>(
        [&, i](auto&) { answers.push_back(asked[i].Milliseconds()); });
  }

  FramePacer pacer;
  const auto play = [&](double length) {
    for (double end = fleet.time + length; fleet.time < end;) {
      const double passed = pacer.WaitForFrame(60);
      fleet.time += passed;
      // Only the server's step lies between the two readings; the clients run on the same thread
      // but aren't counted.
      const double start = ProcessorMilliseconds();
      fleet.server.Step(passed);
      busy.push_back(ProcessorMilliseconds() - start);
      for (size_t i = 0; i < asked.size(); ++i) {
        fleet.clients[i].Step(passed);
        // Adding i spreads the questions evenly: with 500 clients, 5 or 6 are sent in each frame.
        if ((fleet.server.frame + i) % framesBetweenQuestions != 0) continue;
        WorldScope scope(fleet.clients[i]);
        // Restarted before sending, so the time covers the way there, the server's work and the
        // way back.
        asked[i].Restart();
        NetClient::Current().Send(HallOfFameMyRankRequestMessage{});
      }
    }
  };
  play(5);
  // Drops what was gathered while the players came in. The handlers go on filling the same vector.
  busy.clear();
  answers.clear();
  const double before = DatabaseSeconds(database);
  play(seconds);
  const double worked = DatabaseSeconds(database) - before;

  // The database's processor time is set against the time played: 15 seconds of work in 60 are 25
  // %.
  std::printf("%d players, %d accounts, %zu answers, database %.1f %% of a core\n", players,
              accounts, answers.size(), worked / seconds * 100);
  Print("Server, a frame", busy, "ms");
  Print("A rank arrives after", answers, "ms");

  {
    WorldScope scope(fleet.clients.front());  // makes room
    NetClient::Current().Disconnect();
    fleet.clients.front().Step(0);
  }
  World captain({.headless = false});
  Join(fleet, captain);
  // Runs 600 frames, about ten seconds, and times only the captain's step. The fleet's other
  // clients aren't stepped any more, so they ask nothing meanwhile.
  const auto look = [&](const char* what) {
    std::vector<double> frames;
    for (int i = 0; i < 600; ++i) {
      const double passed = pacer.WaitForFrame(60);
      fleet.time += passed;
      fleet.server.Step(passed);
      const double start = ProcessorMilliseconds();
      captain.Step(passed);
      frames.push_back(ProcessorMilliseconds() - start);
    }
    Print(what, frames, "ms");
  };
  const auto toggle = [&](auto& window) {
    WorldScope scope(captain);
    window.TogglePanel();
  };
  // The first look contains the costs of coming in; the second is the quiet state with which the
  // windows are compared.
  look("Client, coming in");
  look("Client, a frame");
  toggle(*captain.FindFirst<BattlePointsPanelUI>(true));
  look("With the battle points");
  // Closes the first window again, so that the hall of fame is measured alone.
  toggle(*captain.FindFirst<BattlePointsPanelUI>(true));
  toggle(*captain.FindFirst<HallOfFameUI>(true));
  look("With the hall of fame");
}
