// Players pay, claim rewards and give gold to others who are away, while their server is killed and
// the database fails at random moments:
//   door [--kills 200] [--outages 50] [--players 30] [--seed 1]
// Afterwards every coin must be where a row of the same transaction says it went, everything that a
// player was told must be true, and no frame of the server may have waited for the database.
// It uses a database of its own.
#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "../tests/persistence/database_line.h"
#include "arguments.h"
#include "engine/clock.h"
#include "engine/frame_pacer.h"
#include "engine/log.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "own_database.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "player/loaded_player.h"
#include "player/player_currency.h"
#include "server/server_manager.h"

using namespace std::chrono_literals;

namespace {
constexpr int reward = 1000, flares = 5, mostPlayers = 100;
constexpr size_t mostAnswers = 4'000'000;

// What the server's process tells. It outlives every kill.
struct Report {
  // Deals keep counting up over all servers of a run, so no number is used twice.
  std::atomic<int64_t> lastDeal;
  std::atomic<size_t> answerCount;
  int64_t answers[mostAnswers];                  // deals that are done; refused ones below 0
  std::atomic<int64_t> pearls[mostPlayers + 1];  // granted
  // Holds -1 for a player who was away at the end.
  int gold[mostPlayers + 1];                     // in the purses, at the end
  std::atomic<int> inWorld;
  std::atomic<int64_t> frames, waits;
  std::atomic<double> longestWait;  // milliseconds
};

// The parent and each new server map the same file. A new file is filled with zeros, and ftruncate
// to the same size leaves what an earlier server wrote.
Report& Open(const char* file) {
  const int descriptor = open(file, O_RDWR | O_CREAT, 0600);
  if (descriptor < 0 || ftruncate(descriptor, sizeof(Report))) throw std::runtime_error(file);
  void* memory = mmap(nullptr, sizeof(Report), PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
  close(descriptor);
  return *static_cast<Report*>(memory);
}

// Players of even numbers are mostly away, the others mostly in the world.
class Crowd {
 public:
  Crowd(World& world, Report& report, int players)
      : world(world),
        report(report),
        database(*world.FindFirst<DatabaseManager>()),
        players(size_t(players) + 1) {}

  void Act() {
    int inWorld = 0;
    for (int id = 1; id < int(players.size()); ++id) {
      Player& player = players[size_t(id)];
      // Turns a rate per second into a chance per frame, at 60 frames a second: a rate of 2 makes
      // 1 in 30.
      const auto chance = [&](double perSecond) {
        return world.random.Float(0, 1) < perSecond / 60;
      };
      if (!player.ship) {
        if (!player.isComing && chance(id % 2 ? 20 : 0.1)) LogIn(id);
        continue;
      }
      ++inWorld;
      if (chance(id % 2 ? 0.1 : 2)) {
        LogOut(id);
      } else if (chance(1)) {
        database.AddPlayerRewardAsync(id, 0, 3, 0);
        // Counted apart from the database, as the most that CountFaults may find.
        report.pearls[id] += 3;
      } else if (player.openDeals < 2 && chance(10)) {
        Deal(id);
      }
    }
    report.inWorld = inWorld;
  }

  bool HasOpenDeals() const {
    return std::any_of(players.begin(), players.end(),
                       [](const Player& player) { return player.openDeals > 0; });
  }
  // Notes each purse as the server has it in memory beside saving it, so that CountFaults can
  // compare the two.
  void SaveAll() {
    for (size_t id = 1; id < players.size(); ++id) {
      report.gold[id] = -1;
      if (!players[id].ship) continue;
      report.gold[id] = players[id].ship->Get<PlayerCurrency>()->gold;
      database.SaveAllPlayerDataDirect(*players[id].ship);
    }
  }

 private:
  struct Player {
    Ref<Object> ship;
    bool isComing = false;
    int openDeals = 0;
  };

  // The ship exists at once, but the player's entry gets it only when his data has been applied.
  // Until then Act neither logs him out nor lets him deal.
  void LogIn(int id) {
    Object& ship = world.Instantiate(*world.Template("Player"));
    NetServer::Current().Spawn(ship);
    database.BeginStoredState(ship, id);
    players[size_t(id)].isComing = true;
    database.LoadAllPlayerDataAsync(id, [=, this, ship = Ref<Object>(ship)](auto stored) {
      players[size_t(id)].isComing = false;
      // A failed load leaves the player away, and Act may try again in a later frame.
      if (!stored.error.empty()) return world.Destroy(&*ship);
      ApplyLoadedPlayerData(*ship, stored);
      database.FinishStoredState(*ship, stored);
      players[size_t(id)].ship = ship;
    });
  }

  // The saving needs the ship, so it is destroyed last. Nothing clears the entry here: Act relies
  // on a reference to a destroyed object being null.
  void LogOut(int id) {
    Object& ship = *players[size_t(id)].ship;
    database.SaveAllPlayerDataDirect(ship);
    database.RemoveFromCache(id);
    world.Destroy(&ship);
  }

  // Each leaves a row that says who gave what to whom.
  void Deal(int id) {
    // The number is drawn before the outcome is known, so refused and lost deals leave gaps in the
    // table.
    const int64_t number = ++report.lastDeal;
    const int gold = world.random.Int(1, 100'000), other = world.random.Int(1, int(players.size()));
    const auto record = [=](::Deal& deal, int from, int to, int amount) {
      // Every tenth amount is refused from within the deal, and CountFaults then expects no row
      // for it: a gift of 70 fails here, one of 73 passes.
      if (amount % 10 == 0) throw Refusal("No.");
      deal.db.Execute("INSERT INTO deals VALUES (@number, @from, @to, @gold)",
                      {{"number", number}, {"from", from}, {"to", to}, {"gold", amount}});
    };
    const auto answer = [=, this](const DealResult<>& result) {
      --players[size_t(id)].openDeals;
      // The answer is written before the count goes up, so a kill between the two leaves no
      // counted entry without its content.
      report.answers[report.answerCount] = result ? number : -number;
      ++report.answerCount;
    };
    ++players[size_t(id)].openDeals;
    // The amount also picks the kind: 9 is a donation, 10 a gift and 11 a claim. A gift to himself
    // becomes a claim.
    if (gold % 3 == 0) {
      database.Settle(
          "Donation", {{id, {.gold = gold}}},
          [=](::Deal& deal) {
            // 0 stands for whoever isn't a player: the treasury as the receiver, the game as the
            // payer.
            record(deal, id, 0, gold);
            deal.db.Execute("UPDATE treasury SET gold = gold + @gold", {{"gold", gold}});
          },
          answer);
    } else if (gold % 3 == 1 && other != id) {
      database.Settle(
          "Gift", {{id, {.gold = gold}}, {other, {}}},
          [=](::Deal& deal) {
            record(deal, id, other, gold);
            deal.Give(other, {.gold = gold});
          },
          answer);
    } else {  // each can be claimed once, and players try it more than once
      const int claim = world.random.Int(1, 300);
      database.Settle(
          "Claim", {{id, {}}},
          [=](::Deal& deal) {
            const DatabaseParameters row{{"player", id}, {"claim", claim}};
            if (deal.db.SelectRow("SELECT 1 FROM claims WHERE player=@player AND claim=@claim",
                                  row))
              throw Refusal("You have it already.");
            deal.db.Execute("INSERT INTO claims VALUES (@player, @claim)", row);
            // Adding 1 makes 1001, which isn't a multiple of ten, so record never refuses a claim.
            record(deal, 0, id, reward + 1);
            deal.Give(id, {.gold = reward + 1,
                           .items = {{&PlayerState::ammoItems, "ammo_flares", flares}}});
          },
          answer);
    }
  }

  World& world;
  Report& report;
  DatabaseManager& database;
  std::vector<Player> players;
};

// How long frames sleep. Time in which others have the processor doesn't count.
class WaitMeter {
 public:
  explicit WaitMeter(Report& report) : report(report), ran(SecondsAwake()) {}
  ~WaitMeter() {
    // What remains of the elapsed time after running and queueing is sleep: of 80 ms with 20
    // running and 5 queued, 55 were waited, more than the 50 allowed.
    const double waited = (watch.Seconds() - (SecondsAwake() - ran)) * 1000;
    ++report.frames;
    if (waited > mostMilliseconds) ++report.waits;
    report.longestWait = std::max(+report.longestWait, waited);
  }

 private:
  static constexpr double mostMilliseconds = 50;  // the database fails for longer

  static double SecondsAwake() {
    double running = 0, runnable = 0;  // nanoseconds
    std::ifstream("/proc/thread-self/schedstat") >> running >> runnable;
    return (running + runnable) / 1e9;
  }

  Report& report;
  const Stopwatch watch;
  const double ran;
};

// The server's side of the program, run in a process of its own. It plays until SIGTERM, then only
// steps until each open deal is answered, and at last saves everybody in the world.
int RunServer(const char* reportFile, int players) {
  Report& report = Open(reportFile);
  report.inWorld = 0;
  World world({.arguments = {"-headless", "-port", "0"}});
  WorldScope scope(world);
  // The count of deals so far seeds the choices, so a restarted server doesn't begin with the same
  // ones again once deals were made.
  world.random = Random(uint64_t(report.lastDeal + 1));
  world.LoadScenes({"world", "server"});
  world.Destroy(world.FindAny("Spawners"));  // nobody earns anything but what is counted here
  static std::atomic<bool> isAskedToEnd = false;
  std::signal(SIGTERM, [](int) { isAskedToEnd = true; });
  FramePacer pacer;
  std::optional<Crowd> crowd;
  constexpr uint64_t framesToStart = 60;  // threads and memory come into being
  while (!world.HasQuit() && (!isAskedToEnd || (crowd && crowd->HasOpenDeals()))) {
    const double passed = pacer.WaitForFrame(60);
    std::optional<WaitMeter> meter;
    // Starts after the pacer's own sleep and ends with the loop's round, so it covers the step and
    // the crowd's actions but not the pause between frames.
    if (crowd && world.frame > framesToStart) meter.emplace(report);
    world.Step(passed);
    if (crowd && !isAskedToEnd) crowd->Act();
    if (!crowd && world.FindFirst<ServerManager>()->IsReady())
      crowd.emplace(world, report, players);
  }
  if (crowd) crowd->SaveAll();
  world.Quit();
  return world.ExitCode();
}

// A program that can be killed and started again. It ends with the thread that started it.
class Process {
 public:
  // setpriv asks the kernel to kill the process with its parent thread and then becomes the given
  // command, so pid is the command's own.
  Process(std::vector<std::string> command, std::string output)
      : arguments{"setpriv", "--pdeathsig", "KILL"}, output(std::move(output)) {
    arguments.insert(arguments.end(), command.begin(), command.end());
    Start();
  }
  ~Process() { End(SIGKILL); }

  void Start() {
    std::vector<char*> list;
    for (auto& argument : arguments) list.push_back(argument.data());
    list.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // Appending keeps the output of the servers before in the same log.
    for (int file : {STDOUT_FILENO, STDERR_FILENO})
      posix_spawn_file_actions_addopen(&files, file, output.c_str(), O_WRONLY | O_CREAT | O_APPEND,
                                       0600);
    if (posix_spawnp(&pid, list[0], &files, nullptr, list.data(), environ)) pid = 0;
    posix_spawn_file_actions_destroy(&files);
    if (!pid) throw std::runtime_error("cannot start " + arguments[0]);
  }
  // Waits until the process is gone. Gives its exit code, or -1 if a signal ended it or none was
  // running. Clearing pid keeps the destructor from signalling a number that may belong to another
  // process by then.
  int End(int signal) {
    if (!pid) return -1;
    int status = 0;
    kill(pid, signal);
    waitpid(std::exchange(pid, 0), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  void Signal(int signal) { kill(pid, signal); }
  bool HasEnded() {
    if (pid && waitpid(pid, nullptr, WNOHANG) == pid) pid = 0;
    return !pid;
  }

 private:
  std::vector<std::string> arguments;
  const std::string output;
  pid_t pid = 0;
};

// The database process that tools/with_database has started.
class Database {
 public:
  explicit Database(std::string connectionString) : connectionString(std::move(connectionString)) {
    Find();
  }

  void Freeze(std::chrono::duration<double> time) { HoldStill(pid, time.count()); }
  void End(int signal) {
    kill(pid, signal);
    // Signal 0 only asks whether the process exists. A child that has ended exists until it is
    // waited for, so one started by Restart would keep this loop going without HasEnded.
    while (kill(pid, 0) == 0) {
      if (process) process->HasEnded();  // takes its leave
      std::this_thread::sleep_for(10ms);
    }
  }
  // The command line has to be read before the end, as it vanishes with the process. Its words are
  // separated by zero bytes.
  void Restart(int signal) {
    std::vector<std::string> arguments;
    std::ifstream commandLine(Concat("/proc/", pid, "/cmdline"));
    for (std::string word; std::getline(commandLine, word, '\0');) arguments.push_back(word);
    End(signal);
    process.emplace(std::move(arguments), "/dev/null");
    Find();
  }

 private:
  void Find() {
    // A DatabaseError is taken to mean that no connection is possible yet, and the next try comes
    // 50 ms later.
    for (pid = 0; !pid; std::this_thread::sleep_for(50ms)) try {
        pid = DatabaseProcess(connectionString);
      } catch (const DatabaseError&) {
      }
  }

  const std::string connectionString;
  std::optional<Process> process;
  pid_t pid;
};

// Fails again and again, in every way there is.
void RunOutages(Database& database, DatabaseLine& line, Random random, int count,
                std::atomic<int>& left) {
  // Of 50 outages the first kind comes 8 times and the other six 7 times each. left falls after
  // each, and Play goes on at least until it is 0.
  for (int i = 0; i < count; ++i, --left) {
    std::this_thread::sleep_for(1ms * random.Int(500, 6000));
    const auto time = 1ms * random.Int(100, 3000);
    switch (i % 7) {
      case 0:
        database.Freeze(time);
        break;
      case 1:
        database.Restart(SIGKILL);
        break;
      case 2:
        line.isCut = true;
        std::this_thread::sleep_for(time);
        line.isCut = false;
        break;
      case 3:
        line.next = DatabaseLine::Loss::Commit;
        break;
      case 4:
        line.next = DatabaseLine::Loss::AnswerToCommit;
        break;
      case 5:
        database.Restart(SIGTERM);
        break;
      case 6:
        database.Freeze(12s);
        break;  // longer than anybody waits for an answer
    }
  }
}

struct Check {
  int faults = 0;

  void Equal(const std::string& what, int64_t is, int64_t shouldBe) {
    if (is == shouldBe) return;
    ++faults;
    std::printf("%s is %lld instead of %lld\n", what.c_str(), static_cast<long long>(is),
                static_cast<long long>(shouldBe));
  }
};

// Reads the database directly, after the server has ended, and holds the balances against the rows
// in deals. Each difference is printed and counted.
int CountFaults(const std::string& connectionString, Report& report, int players) {
  Check check;
  DatabaseConnection db(connectionString);
  const auto number = [&](const char* sql, int player = 0) {
    return db.SelectValue<int64_t>(sql, {{"id", player}}).value_or(0);
  };
  check.Equal("The treasury", number("SELECT gold FROM treasury"),
              number("SELECT SUM(gold) FROM deals WHERE receiver=0"));
  check.Equal("The number of claims", number("SELECT COUNT(*) FROM claims"),
              number("SELECT COUNT(*) FROM deals WHERE payer=0"));
  for (int id = 1; id <= players; ++id) {
    const auto name = Concat("Player ", id, "'s ");
    const auto gold = number("SELECT gold FROM player_data WHERE player_id=@id", id);
    // A player who got 1001 and 200 and paid 301 must have 900 more than a new one.
    check.Equal(name + "gold", gold,
                PlayerState().gold + number("SELECT SUM(gold) FROM deals WHERE receiver=@id", id) -
                    number("SELECT SUM(gold) FROM deals WHERE payer=@id", id));
    if (report.gold[id] >= 0) check.Equal(name + "last purse", report.gold[id], gold);
    check.Equal(name + "flares",
                number("SELECT quantity FROM player_inventory WHERE player_id=@id AND "
                       "item_id='ammo_flares'",
                       id),
                flares * number("SELECT COUNT(*) FROM claims WHERE player=@id", id));
    // Loot may be a quarter of a second late when the server is killed, but never comes twice.
    const auto pearls =
        number("SELECT pearls FROM player_data WHERE player_id=@id", id) - PlayerState().pearls;
    if (pearls > report.pearls[id]) check.Equal(name + "pearls", pearls, report.pearls[id]);
  }
  std::set<int64_t> stored;
  for (const auto& row : db.Select("SELECT number FROM deals"))
    stored.insert(row.Get<int64_t>("number"));
  // An answer above 0 needs its row and one below 0 must have none. Deals that a kill left
  // unanswered aren't listed and may have gone either way.
  for (size_t i = 0; i < report.answerCount; ++i) {
    const int64_t deal = report.answers[i];
    check.Equal(Concat("The answer to deal ", std::abs(deal)), deal > 0,
                stored.contains(std::abs(deal)));
  }
  return check.faults;
}

// Kills the server until nothing is left to happen, lets it run for a while and ends it.
int Play(Report& report, const std::string& reportFile, int players, int kills,
         const std::atomic<int>& outagesLeft, Random random) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  Process server({program, "--server", reportFile, std::to_string(players)}, reportFile + ".log");
  const auto waitUntilPlayed = [&] {
    while (report.inWorld < players / 3) {
      if (server.HasEnded()) server.Start();  // it found no database
      std::this_thread::sleep_for(10ms);
    }
  };
  for (int killed = 0; killed < kills || outagesLeft > 0;) {
    waitUntilPlayed();
    std::this_thread::sleep_for(1ms * random.Int(100, 3000));
    // The kills are used up but outages remain, so it only keeps the server alive.
    if (killed >= kills) continue;
    server.End(SIGKILL);
    // End has waited for the process, so nobody writes the old number again. Without the reset
    // waitUntilPlayed would take the dead server's players for the new one's.
    report.inWorld = 0;
    ++killed;
    server.Start();
    std::printf("\r%d kills, %d outages left, %lld deals ", killed, +outagesLeft,
                static_cast<long long>(report.lastDeal));
    std::fflush(stdout);
  }
  waitUntilPlayed();
  std::this_thread::sleep_for(3s);
  // SIGTERM lets the server finish and save, and its exit code counts as a fault unless it is 0.
  return server.End(SIGTERM);
}

int Run(const std::string& folder, int kills, int outages, int players, uint64_t seed) {
  const std::string reportFile = folder + "/report",
                    connectionString = getenv("GAME_DB_CONNECTION");
  Report& report = Open(reportFile.c_str());
  Database database(connectionString);
  EnsureTables(connectionString);
  {
    DatabaseConnection db(connectionString);
    db.Execute("CREATE TABLE treasury (gold BIGINT NOT NULL)");
    db.Execute("INSERT INTO treasury VALUES (0)");
    db.Execute("CREATE TABLE claims (player INT, claim INT, PRIMARY KEY (player, claim))");
    // The primary key makes a deal that is carried out twice fail.
    db.Execute("CREATE TABLE deals (number BIGINT PRIMARY KEY, payer INT, receiver INT, gold INT)");
  }
  DatabaseLine line(connectionString);
  // The server inherits this and reaches the database through the line that RunOutages cuts, while
  // CountFaults keeps the direct connection string.
  setenv("GAME_DB_CONNECTION", line.connectionString.c_str(), true);

  std::atomic<int> outagesLeft = outages;
  int exitCode = 0;
  // Kills and outages overlap, each from a thread with its own random numbers. The database is
  // restarted from the calling thread, because it would die with a shorter-lived one.
  std::thread play(
      [&] { exitCode = Play(report, reportFile, players, kills, outagesLeft, Random(seed + 1)); });
  RunOutages(database, line, Random(seed), outages, outagesLeft);
  // exitCode is a plain int, so it may be read only after the join. By then no server touches the
  // report.
  play.join();
  const int faults = CountFaults(connectionString, report, players) + (exitCode != 0);
  database.End(SIGTERM);
  std::printf(
      "\nkills=%d outages=%d players=%d deals=%lld answers=%zu frames=%lld waits=%lld "
      "longest_wait_ms=%.0f exit_code=%d faults=%d\n",
      kills, outages, players, static_cast<long long>(report.lastDeal), +report.answerCount,
      static_cast<long long>(report.frames), static_cast<long long>(report.waits),
      +report.longestWait, exitCode, faults);
  return faults || report.waits ? 1 : 0;
}
}  // namespace

int main(int argc, char** argv) {
  if (argc == 4 && !std::strcmp(argv[1], "--server")) return RunServer(argv[2], std::atoi(argv[3]));
  int kills = 200, outages = 50, players = 30, seed = 1;
  ReadArguments(
      argv,
      {{"--kills", &kills}, {"--outages", &outages}, {"--players", &players}, {"--seed", &seed}});
  const char* folder = getenv("DOOR_BENCH_FOLDER");
  // The first run makes a folder and replaces itself with the tool, which is given this same
  // command to run. The variable survives, so the second run skips this part.
  if (!folder) {
    char made[] = "/tmp/door_bench_XXXXXX";
    setenv("DOOR_BENCH_FOLDER", mkdtemp(made), true);
    setenv("XDG_DATA_HOME", made, true);
    const std::string tool = AssetsFolder() + "/../tools/with_database", data = Concat(made, "/db");
    std::vector<char*> arguments{const_cast<char*>("with_database"),
                                 const_cast<char*>(data.c_str())};
    arguments.insert(arguments.end(), argv, argv + argc + 1);
    execv(tool.c_str(), arguments.data());
    std::perror(tool.c_str());
    return 1;
  }
  // The report has room for 100 players only.
  const int result = Run(folder, kills, outages, std::min(players, mostPlayers), uint64_t(seed));
  // After a fault the folder stays, with the report and the server's log.
  if (result == 0) std::filesystem::remove_all(folder);
  return result;
}
