// The whole game under load: a server with its database, and load-test clients that log in all at
// once, sail and fire:
//   players [--clients 500] [--seconds 20]
// The server has a process of its own. Without GAME_DB_CONNECTION it gets a database for the
// occasion. Players meet at the place where everybody starts, and leave for seas on which each of
// them sees at most about 20 others.
#include <malloc.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <set>
#include <thread>

#include "arguments.h"
#include "engine/clock.h"
#include "engine/colliders.h"
#include "engine/frame_pacer.h"
#include "engine/process.h"
#include "engine/world.h"
#include "frame_meter.h"
#include "load_client.h"
#include "net/net_server.h"
#include "own_database.h"
#include "server/server_manager.h"
#include "server/server_performance.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

namespace {
constexpr int playersPerSea = 250;
constexpr const char* seas[] = {"1-1", "1-2", "2-1", "2-2", "3-1", "3-2", "4-1", "4-2"};

// What the two processes tell each other.
struct Shared {
  // The server sets port once it can be joined, main sets isMeasuring once the clients are in, and
  // the server sets isOver when its figures are complete. These change while both processes run,
  // hence the atomics.
  std::atomic<int> port, inWorld;
  std::atomic<bool> isMeasuring, isOver;
  // From here on only the server writes, and main reads after waitpid has seen it end, so plain
  // fields will do.
  int mostLogins;
  double leastFps;
  FrameFigures frames;
  double heapBefore, heap, memory;
};

// malloc counts large blocks that it maps one by one separately, so both figures are added.
double HeapInUse() {  // MB
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / (1 << 20);
}
double MemoryInUse() { return double(ReadProcessFigures().workingSet) / (1 << 20); }

// Sends everybody who has come into the world to a place of his own.
class Departures {
 public:
  // Rounds up: 500 players need 2 seas, 501 need 3.
  explicit Departures(int players) : seaCount((players + playersPerSea - 1) / playersPerSea) {}

  // Called after each step until measuring begins. The insertion comes last in the condition, so
  // that a ship still hidden isn't noted as departed; once noted, it is never sent again.
  void Watch(World& world) {
    world.ForEach<ShipRouteMove>([&](ShipRouteMove& ship) {
      const auto* gate = ship.Get<LoginSpawnVisibilityGate>();
      if (!gate || gate->hiddenFromOtherPlayers || !departed.insert(ship.playerId).second) return;
      // The size already includes this player, so with two seas the first goes to 1-2, the second
      // to 1-1, and so on in turn. The last remainder starts over when there are more seas than
      // names.
      const std::string sea = seas[departed.size() % size_t(seaCount) % std::size(seas)];
      const auto* bounds = world.FindAny("SeaBounds " + sea)->Get<BoxCollider>();
      const Vec3 place = world.random.InBox(bounds->WorldBounds());
      ship.Get<MapZoneManager>()->ServerTeleportToMap(sea, place.x, place.y);
    });
  }

 private:
  const int seaCount;
  std::set<int> departed;
};

void RunServer(Shared& shared, int clients, double seconds) {
  Problems problems;
  World world({.arguments = {"-headless", "-port", "0"}});
  WorldScope scope(world);
  world.LoadScenes({"world", "server"});
  FramePacer pacer;
  const auto& manager = *world.FindFirst<ServerManager>();
  while (!manager.IsReady()) world.Step(pacer.WaitForFrame(60));
  // About two seconds for the server to settle, so that what it allocates on starting up isn't
  // charged to the players.
  for (int i = 0; i < 120; ++i) world.Step(pacer.WaitForFrame(60));
  shared.heapBefore = HeapInUse();
  shared.leastFps = 60;
  // Main creates its clients as soon as this isn't zero, so the heap has to be read before.
  shared.port = NetServer::Current().Port();

  Departures departures(clients);
  FrameMeter meter(seconds);
  while (meter.Seconds() < seconds) {
    const double passed = pacer.WaitForFrame(60);
    Stopwatch watch;
    world.Step(passed);
    // While players log in, only the extremes are noted and nothing reaches the meter. The loop
    // therefore lasts as long as the logins take, plus the time measured.
    if (!shared.isMeasuring) {
      shared.mostLogins = std::max(shared.mostLogins, int(manager.LoginsUnderWay()));
      shared.leastFps = std::min(shared.leastFps, double(ServerPerformance::SmoothedServerFps()));
      departures.Watch(world);
      continue;
    }
    meter.Add(passed, watch.Milliseconds());
  }
  shared.frames = meter.Figures();
  shared.heap = HeapInUse();
  shared.memory = MemoryInUse();
  shared.isOver = true;
}

// Steps its share of the clients 30 times a second.
void RunClients(Shared& shared, std::vector<std::unique_ptr<LoadClient>> clients,
                std::atomic<uint64_t>& bytes, std::atomic<size_t>& seen) {
  FramePacer pacer;
  // Zero also means that measuring hasn't been noticed yet.
  uint64_t before = 0;
  auto received = [&] {
    return SumOf(clients, [](NetClient& net) { return net.BytesReceived(); });
  };
  while (!shared.isOver) {
    const double passed = pacer.WaitForFrame(30);
    for (auto& client : clients) client->world.Step(passed);
    // Passes once, in the first frame after measuring has begun, to note the bytes so far and the
    // objects in view. What arrived while logging in is thus left out of the result.
    if (!shared.isMeasuring || before) continue;
    before = received();
    seen += SumOf(clients, [](NetClient& net) { return net.objects.Count(); });
  }
  bytes += received() - before;
}
}  // namespace

int main(int, char** argv) {
  int clients = 500;
  double seconds = 20;
  ReadArguments(argv, {{"--clients", &clients}, {"--seconds", &seconds}});
  EnsureDatabase(argv);
  char folder[] = "/tmp/load_bench_XXXXXX";
  // Set before the fork, so both processes inherit it. mkdtemp writes the real name into folder,
  // which remove_all needs at the end.
  setenv("XDG_DATA_HOME", mkdtemp(folder), true);

  // A shared mapping stays common to both processes after the fork, while ordinary memory would
  // become two separate copies.
  auto& shared = *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                            MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
  // Goes before the threads are started, since a fork takes along only the thread that calls it.
  const pid_t server = fork();
  if (server == 0) {
    RunServer(shared, clients, seconds);
    // Leaves without running the exit handlers that the child has inherited from main's process.
    _exit(0);
  }
  while (!shared.port) {
    // Zero means that the server still runs. Anything else means it ended before it had a port,
    // and waiting on would never finish.
    if (waitpid(server, nullptr, WNOHANG) != 0) return 1;
    usleep(1000);
  }

  Problems problems;
  constexpr size_t threadCount = 3;
  std::vector<std::unique_ptr<LoadClient>> shares[threadCount];
  for (int i = 0; i < clients; ++i)
    shares[size_t(i) % threadCount].push_back(
        std::make_unique<LoadClient>(shared.port, i + 1, shared.inWorld));
  const Stopwatch login;
  std::atomic<uint64_t> bytes = 0;
  std::atomic<size_t> seen = 0;
  std::vector<std::thread> threads;
  for (auto& share : shares)
    threads.emplace_back([&] { RunClients(shared, std::move(share), bytes, seen); });
  while (shared.inWorld < clients && login.Seconds() < 60 + clients) usleep(10'000);
  // The wait above gives up after a minute plus a second for each client, which is 560 seconds for
  // 500, so this can also be the time of an incomplete login.
  const double loginSeconds = login.Seconds();
  const int inWorld = shared.inWorld;
  // Lets the last arrivals leave for their seas, because nobody is sent away once measuring has
  // begun.
  sleep(3);
  shared.isMeasuring = true;
  for (auto& thread : threads) thread.join();
  waitpid(server, nullptr, 0);
  std::filesystem::remove_all(folder);
  const FrameFigures& frames = shared.frames;
  const double each = std::max(1, clients);
  // The heap's growth is in MB and is shared out in KB: 100 MB more for 500 clients gives 204.8
  // for each.
  std::printf(
      "clients=%d in_world=%d login_s=%.1f logins_most=%d login_fps_least=%.1f ships_seen=%.1f "
      "busy_ms_p50=%.3f busy_ms_p99=%.3f cpu_ms_mean=%.3f fps=%.2f frame_ms_mean=%.3f "
      "client_bytes_s=%.0f memory_mb=%.1f player_kb=%.0f\n",
      clients, inWorld, loginSeconds, shared.mostLogins, shared.leastFps, double(seen) / each,
      frames.busyMedian, frames.busy99, frames.processor, frames.framesPerSecond, frames.frame,
      double(bytes) / each / seconds, shared.memory,
      (shared.heap - shared.heapBefore) * 1024 / each);
  return inWorld == clients ? 0 : 1;
}
