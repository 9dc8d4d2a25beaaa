// What it costs when everybody talks and asks for his own rank again and again, among many
// accounts, while bots sail and the rankings are read anew: the server, its database, the line to a
// client, and a client's windows.
//   social [--players 500] [--accounts 100000] [--seconds 60]
// The time of a frame is what its main thread works, without the drawing library. Without
// GAME_DB_CONNECTION there is a database for the occasion.
#include <SDL.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "admin/bot_manager.h"
#include "arguments.h"
#include "client/hud/lookbook_ui.h"
#include "combat/player_health.h"
#include "engine/clock.h"
#include "engine/cooldown.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/frame_pacer.h"
#include "engine/text.h"
#include "fleet.h"
#include "net/record.h"
#include "own_database.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "protocol/chat_messages.h"
#include "protocol/ranking_messages.h"
#include "rankings/battle_points_panel_ui.h"
#include "rankings/battle_points_system.h"
#include "rankings/hall_of_fame_system.h"
#include "rankings/hall_of_fame_ui.h"
#include "social/chat_system.h"
#include "social/chat_ui.h"
#include "world/ship_identity.h"

// The program's own definition goes before the library's: nothing is drawn.
extern "C" int SDL_RenderGeometry(SDL_Renderer*, SDL_Texture*, const SDL_Vertex*, int, const int*,
                                  int) {
  // Zero is the library's answer for success, so callers go on as if the geometry had been drawn.
  return 0;
}

namespace {
constexpr int bots = 100;
constexpr double pauseBetweenLines = 2, pauseBetweenQuestions = 1.5;
constexpr double secondsPerWindow = 10;

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    auto& identity = *ship.Get<ShipIdentity>();
    // The connection's number serves as the player's id as well, so nobody has to log in.
    identity.SetPlayerInfo(Concat("Captain", connection.id), int(connection.id));
    identity.SetGuildTag("SEA");
    NetServer::Current().AddPlayer(connection, ship);
    auto& health = *ship.Get<PlayerHealth>();
    health.hp = health.maxHp = 1'000'000'000;  // bots hunt them
  }
};

void FillDatabase(const std::string& connectionString, int accounts) {
  EnsureTables(connectionString);
  DatabaseConnection db(connectionString);
  // seq_1_to_100000 is a virtual table of MariaDB's sequence engine with one row for each number,
  // so a single statement makes all the accounts.
  db.Execute(
      "INSERT INTO accounts (username, password) SELECT CONCAT('captain', seq), '' FROM "
      "seq_1_to_" +
      std::to_string(accounts));
  // RAND() is drawn anew for each row, so the players differ in what the rankings sort by.
  db.Execute(
      "INSERT INTO player_data (player_id, exp, npc_kills, pvp_damage_total, player_level, "
      "battle_points) SELECT id, RAND() * 1000000, RAND() * 1000, RAND() * 100000000, "
      "1 + RAND() * 9, RAND() * 1500000 FROM accounts");
}

double DatabaseSeconds(const std::string& connectionString) {  // that its processor has worked
  // Words 14 and 15 of this Linux file are the process's user and system time in clock ticks.
  // Counting words works as long as the process's name, the second one, has no blank in it. If the
  // file can't be read, the result is 0.
  std::ifstream figures(Concat("/proc/", DatabaseProcess(connectionString), "/stat"));
  std::string word;
  double ticks = 0;
  for (int i = 1; i <= 15 && figures >> word; ++i)
    if (i >= 14) ticks += std::atof(word.c_str());
  return ticks / double(sysconf(_SC_CLK_TCK));
}

// Values gather until Print(), which sorts them in place and empties the list, so each report
// covers only what came since the one before. Of 600 values it shows number 300, number 594 and
// the last.
struct Figures : std::vector<double> {
  void Print(const char* what) {
    if (empty()) return;
    std::sort(begin(), end());
    std::printf("%s: %.2f ms (median), %.2f (99 %%), %.2f (most)\n", what, at(size() / 2),
                at(size() * 99 / 100), back());
    clear();
  }
};

// What Party remembers for the client with the same index: when it may talk and ask again, and
// when it last asked.
struct Guest {
  Cooldown talking, asking;
  Stopwatch asked;
};

// All players in one process, and one more who has a screen of full HD.
struct Party : Fleet<Shipyard> {
  // The base class comes first, so its clients exist when guests takes its size from them. The
  // list keeps that size.
  explicit Party(int players) : Fleet<Shipyard>(players), guests(clients.size()) {
    server.Create("DatabaseManager").Add<DatabaseManager>();
    server.Create("HallOfFame").Add<HallOfFameSystem>();
    server.Create("BattlePoints").Add<BattlePointsSystem>();
    server.Create("Chat").Add<ChatSystem>();
    server.Create("Bots").Add<BotManager>().SpawnBots(bots);
    for (size_t i = 0; i < guests.size(); ++i) {
      WorldScope client(clients[i]);
      // The first turns are spread over one pause, or all would speak in the same frame. Of 500
      // players, number 250 first talks after 1 s and first asks after 0.75 s.
      guests[i].talking.Begin(pauseBetweenLines * double(i) / players);
      guests[i].asking.Begin(pauseBetweenQuestions * double(i) / players);
      NetClient::Current().Handle<HallOfFameMyRankResponseMessage>(
          [this, i](auto&) { answers.push_back(guests[i].asked.Milliseconds()); });
    }

    // Read while the server's world is still the current one. Below, the captain's is.
    const uint16_t port = NetServer::Current().Port();
    WorldScope client(captain);
    Stage::Get().Open(Screen::InMemory(1920, 1080));
    captain.LoadScenes({"world", "client"});
    // The captain gets his ship by AskForPlayer() as soon as he is connected, so he needs no login
    // window.
    captain.Destroy(captain.FindAny("LoginCanvas"));
    NetClient& own = NetClient::Current();
    own.makeTransport = [this] { return network.MakeClient(); };
    own.connected.Add(captain.Create("Network").Add<NetworkManager>(),
                      [&own] { own.AskForPlayer(); });
    own.Connect("127.0.0.1", port);
  }

  // Runs in real time at up to 60 frames a second, with the time that really passed handed to each
  // world. The server goes first, then the guests, then the captain. The guests' own work is in
  // neither list of frame times.
  void PlayFor(double seconds) {
    for (double end = time + seconds; time < end;) {
      const double passed = pacer.WaitForFrame(60);
      time += passed;
      Step(server, passed, serverBusy);
      for (size_t i = 0; i < clients.size(); ++i) {
        clients[i].Step(passed);
        WorldScope client(clients[i]);
        Guest& guest = guests[i];
        if (guest.talking.TryBegin(pauseBetweenLines))
          NetClient::Current().Send(
              ChatSendMessage{"Forty characters about the sea and ships", ChatChannel::Chat});
        if (!guest.asking.TryBegin(pauseBetweenQuestions)) continue;
        guest.asked.Restart();
        NetClient::Current().Send(HallOfFameMyRankRequestMessage{});
      }
      Step(captain, passed, captainBusy);
    }
  }
  // The first client stands for all the others. The total counts from its connection, so callers
  // take a difference.
  uint64_t Received() {
    WorldScope client(clients.front());
    return NetClient::Current().BytesReceived();
  }
  // What the captain's client costs while this window is open.
  template <class Ui>
  void Look(const char* what, void (Ui::*toggle)()) {
    // The same toggle opens the window and closes it again, so it has to be closed before Look().
    // Print() empties captainBusy each time, so the frames of one window don't get into the
    // figures of the next.
    const auto press = [&] {
      WorldScope client(captain);
      (captain.FindFirst<Ui>(true)->*toggle)();
    };
    press();
    PlayFor(secondsPerWindow);
    captainBusy.Print(what);
    press();
  }

  World captain{WorldSetup{.headless = false}};
  Figures serverBusy, captainBusy, answers;

 private:
  static void Step(World& world, double passed, Figures& busy) {
    // The thread's processor time leaves out waits, moments when other programs held the core, and
    // the work of other threads.
    const auto milliseconds = [] {  // that this thread has worked
      timespec now;
      clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
      return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
    };
    const double start = milliseconds();
    world.Step(passed);
    busy.push_back(milliseconds() - start);
  }

  FramePacer pacer;
  std::vector<Guest> guests;
};
}  // namespace

int main(int, char** argv) {
  int players = 500, accounts = 100'000;
  double seconds = 60;
  ReadArguments(argv,
                {{"--players", &players}, {"--accounts", &accounts}, {"--seconds", &seconds}});
  EnsureDatabase(argv);
  const char* database = std::getenv("GAME_DB_CONNECTION");
  // The variable is read only after EnsureDatabase(), and the tables must be filled before Party
  // starts the systems that use them.
  FillDatabase(database, accounts);

  // Before anything is measured, the party plays until there are as many answers as players, which
  // takes the connecting and loading out of the figures.
  Party party(players);
  while (party.answers.size() < size_t(players)) party.PlayFor(1);
  for (Figures* figures : {&party.serverBusy, &party.captainBusy, &party.answers}) figures->clear();
  // These counters only grow, so their state before the run is taken off afterwards.
  const double worked = DatabaseSeconds(database);
  const uint64_t received = party.Received();
  const double start = party.time;
  party.PlayFor(seconds);

  const double passed = party.time - start;
  // Has to come before the Print() calls, which empty serverBusy, since its size gives the frame
  // rate. If the database worked 3 s more in 60 s, that is 5 % of a core.
  std::printf(
      "%d players, %d bots, %d accounts, %.0f frames a second: %.1f KB a second to each, database "
      "%.1f %% of a core\n",
      players, bots, accounts, double(party.serverBusy.size()) / passed,
      double(party.Received() - received) / 1000 / passed,
      (DatabaseSeconds(database) - worked) / passed * 100);
  party.serverBusy.Print("Server, a frame");
  party.answers.Print("A rank arrives after");
  party.captainBusy.Print("Client, a frame");
  party.Look("With the chat", &ChatUI::ToggleChat);
  party.Look("With the battle points", &BattlePointsPanelUI::TogglePanel);
  party.Look("With the hall of fame", &HallOfFameUI::TogglePanel);
  {
    // The lines have to land in the captain's window, so his world is made the current one for
    // them.
    WorldScope client(party.captain);
    for (int i = 0; i < 200; ++i)
      LookbookUI::LogAnnouncement("You have sunk Coalbrow's Pirates, and receive 1,250 gold");
  }
  party.Look("With the message log", &LookbookUI::Toggle);
}
