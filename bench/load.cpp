// A server with ships on the move, and the clients that watch them over the loopback:
//   load [--clients 500] [--seconds 20] [--ships 1000]
// The server has a process of its own. Each client owns a ship, sees about 20 others within its
// range and sets a new course every second.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "arguments.h"
#include "engine/clock.h"
#include "engine/frame_pacer.h"
#include "engine/process.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "frame_meter.h"
#include "net/net_call.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "visibility/match_distance_interest_management.h"

namespace {
// Forks a server process and measures its frames while three threads of the parent step the
// clients. The two sides talk through Shared, in an order that matters: the server publishes its
// port, the threads count ready clients, main starts the measurement, and the server writes its
// figures before it sets isOver, which ends the threads. Fleet launches a BenchShip for each
// client that asks and for the ships without a client; the server moves them, and the clients send
// courses.
constexpr float seaPerShip = 22;  // square units

struct BenchShip : NetComponent {
  Synced<Vec3> place{this};
  Synced<Vec2> heading{this, {1, 0}};
  Synced<int> hp{this, 100};
  Command<Vec2> CmdSetCourse{this, &BenchShip::ServerSetCourse};

  void OnUpdate() override {
    if (!IsServerActive()) return;
    const Vec3 next =
        GetObject().LocalPosition() + Vec3(heading.Get() * float(4 * GetWorld().deltaTime));
    GetObject().SetLocalPosition(next);
    place = next;
    // Beyond the edge the ship turns to the centre with a heading of length 1: at (80, 60), 100
    // away, it becomes (-0.8, -0.6).
    if (std::max(std::abs(next.x), std::abs(next.y)) > seaRadius)
      heading = Vec2(next.x, next.y) * (-1 / next.Length());
    // At 4 units a second a ship reports about four times a second instead of in every frame.
    if (Distance(next.XY(), reported) < 1) return;
    reported = next.XY();
    interest->NotifyIdentityMoved(*Identity());
  }
  // Speed is four times the length of the heading, so a course has to be of length 1, as
  // Client::Step sends it.
  void ServerSetCourse(const Vec2& course) { heading = course; }

  float seaRadius = 0;
  Vec2 reported;
  // Set by Launch on the server; it stays null on clients, where OnUpdate returns before using it.
  MatchDistanceInterestManagement* interest = nullptr;
};
const Registered<BenchShip> ship;

struct Fleet : NetworkManager {
  float seaRadius = 0;
  MatchDistanceInterestManagement* interest = nullptr;

  Object& Launch() {
    Random& random = GetWorld().random;
    const Vec3 place(random.Float(-seaRadius, seaRadius), random.Float(-seaRadius, seaRadius));
    Object& object = GetWorld().Instantiate(*GetWorld().Template("ship"), place);
    auto& ship = *object.Get<BenchShip>();
    ship.seaRadius = seaRadius;
    ship.interest = interest;
    ship.Identity()->SetGroup({{1}});
    return object;
  }
  void OnPlayerRequest(Connection& connection) override {
    NetServer::Current().AddPlayer(connection, Launch());
  }
};

// What the two processes tell each other.
struct Shared {
  std::atomic<int> port, ready;
  std::atomic<bool> isMeasuring, isOver;
  FrameFigures frames;
  double memory;
};

void RunServer(Shared& shared, int clients, int ships, double seconds) {
  World world;
  WorldScope scope(world);
  auto& fleet = world.Create("Fleet").Add<Fleet>();
  // Half the side of a square: 1,000 ships at 22 each need 22,000, a side of about 148 and a
  // radius of about 74.
  fleet.seaRadius = std::sqrt(float(ships) * seaPerShip) / 2;
  fleet.interest = &fleet.GetObject().Add<MatchDistanceInterestManagement>();
  fleet.interest->rebuildInterval = 0.6f;
  fleet.interest->periodicRebuildBudgetPerFrame = 80;
  NetServer& server = NetServer::Current();
  server.SetInterest(fleet.interest);
  server.maxConnections = clients;
  server.keyFile = AssetsFolder() + "/server.key";
  server.Start("127.0.0.1", 0);
  // The clients bring their own ships, so these fill up to `ships` in total.
  for (int i = clients; i < ships; ++i) server.Spawn(fleet.Launch());
  shared.port = server.Port();

  FramePacer pacer;
  FrameMeter meter(seconds);
  // Seconds() stays at zero until main sets isMeasuring, so the server runs for as long as the
  // clients need to join.
  while (meter.Seconds() < seconds) {
    const double passed = pacer.WaitForFrame(60);
    Stopwatch watch;
    world.Step(passed);
    if (shared.isMeasuring) meter.Add(passed, watch.Milliseconds());
  }
  shared.frames = meter.Figures();
  shared.memory = double(ReadProcessFigures().workingSet) / (1 << 20);
  shared.isOver = true;
}

struct Client {
  World world;
  size_t seen = 0;
  uint64_t bytes = 0;

  explicit Client(int port) {
    WorldScope scope(world);
    NetClient& net = NetClient::Current();
    net.connected.Add(world.Create("Network").Add<NetworkManager>(),
                      [&net] { net.AskForPlayer(); });
    net.Connect("127.0.0.1", uint16_t(port));
  }
  void Step(double seconds) {
    world.Step(seconds);
    if (world.frame % 30 != 0) return;
    WorldScope scope(world);
    const float angle = world.random.Float(0, 6.28f);
    if (NetIdentity* own = LocalPlayer())
      own->Get<BenchShip>()->CmdSetCourse({std::cos(angle), std::sin(angle)});
  }
};

// Steps its share of the clients 30 times a second.
void RunClients(Shared& shared, int count, std::atomic<uint64_t>& bytes,
                std::atomic<size_t>& seen) {
  std::vector<std::unique_ptr<Client>> clients;
  FramePacer pacer;
  size_t ready = 0;
  uint64_t before = 0;
  auto received = [&] {
    return SumOf(clients, [](NetClient& net) { return net.BytesReceived(); });
  };
  while (!shared.isOver) {
    const double passed = pacer.WaitForFrame(30);
    // Five a round from each of three threads make at most about 450 new clients a second, so they
    // do not all join in one frame.
    for (int i = 0; i < 5 && int(clients.size()) < count; ++i)
      clients.push_back(std::make_unique<Client>(shared.port));
    for (auto& client : clients) client->Step(passed);
    while (ready < clients.size()) {
      WorldScope scope(clients[ready]->world);
      if (!IsClientReady()) break;
      ++ready, ++shared.ready;
    }
    // A `before` above zero marks that the starting count is taken. What came while joining is
    // thus left out of `bytes`.
    if (!shared.isMeasuring || before) continue;
    before = received();
    seen += SumOf(clients, [](NetClient& net) { return net.objects.Count(); });
  }
  bytes += received() - before;
}
}  // namespace

int main(int, char** argv) {
  int clients = 500, ships = 1000;
  double seconds = 20;
  ReadArguments(argv, {{"--clients", &clients}, {"--seconds", &seconds}, {"--ships", &ships}});
  char folder[] = "/tmp/load_bench_XXXXXX";
  SetAssetsFolder(mkdtemp(folder));
  std::filesystem::create_directory(AssetsFolder() + "/templates");
  std::ofstream(AssetsFolder() + "/templates/ship.json")
      << R"({"components": [{"type": "NetIdentity"}, {"type": "BenchShip"}]})";

  // Mapped before the fork, so that both processes see the same memory.
  auto& shared = *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                            MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
  // Forked before the threads start, as a child gets a copy of the calling thread alone. The
  // assets folder is set and filled by now, so both processes have it.
  const pid_t server = fork();
  if (server == 0) {
    RunServer(shared, clients, ships, seconds);
    // Leaves without running exit handlers or flushing buffers copied from the parent.
    _exit(0);
  }
  while (!shared.port) usleep(1000);
  std::atomic<uint64_t> bytes = 0;
  std::atomic<size_t> seen = 0;
  std::vector<std::thread> threads;
  const int threadCount = 3;
  // The shares add up: 500 clients make 166, 167 and 167. `count` is worked out here, while `i`
  // still has its value.
  for (int i = 0; i < threadCount; ++i)
    threads.emplace_back(
        [&, count = (clients + i) / threadCount] { RunClients(shared, count, bytes, seen); });
  // After a minute it goes on with fewer clients; the exit status then tells.
  for (int i = 0; i < 60 && shared.ready < clients; ++i) sleep(1);
  sleep(2);
  shared.isMeasuring = true;
  for (auto& thread : threads) thread.join();
  // From here on the child has ended, so the plain members of Shared are complete.
  waitpid(server, nullptr, 0);
  std::filesystem::remove_all(folder);
  const FrameFigures& frames = shared.frames;
  const double each = std::max(1, clients);
  std::printf(
      "clients=%d ready=%d ships_seen=%.1f busy_ms_p50=%.3f busy_ms_p99=%.3f cpu_ms_mean=%.3f "
      "fps=%.2f frame_ms_mean=%.3f client_bytes_s=%.0f memory_mb=%.1f\n",
      clients, shared.ready.load(), double(seen) / each, frames.busyMedian, frames.busy99,
      frames.processor, frames.framesPerSecond, frames.frame, double(bytes) / each / seconds,
      shared.memory);
  return shared.ready == clients ? 0 : 1;
}
