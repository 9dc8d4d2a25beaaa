// A server with ships on the move, and the clients that watch them over the loopback:
//   load [--clients 500] [--seconds 20] [--ships 1000]
// The server has a process of its own. Each client owns a ship, sees those of its bay (20 of 1000)
// and sets a new course every second.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "engine/clock.h"
#include "engine/frame_pacer.h"
#include "engine/process.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "net/net_call.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"

namespace {
constexpr int shipsPerBay = 20;

struct BenchShip : NetComponent {
  Synced<Vec3> place{this};
  Synced<Vec2> heading{this, {1, 0}};
  Synced<int> hp{this, 100};
  Command<Vec2> CmdSetCourse{this, &BenchShip::ServerSetCourse};

  void OnUpdate() override {
    if (!IsServerActive()) return;
    GetObject().SetLocalPosition(GetObject().LocalPosition() +
                                 Vec3(heading.Get() * float(GetWorld().deltaTime)));
    place = GetObject().LocalPosition();
  }
  void ServerSetCourse(const Vec2& course) { heading = course; }

  int bay = 0;
};
const Registered<BenchShip> ship;

// Clients see the ships of their bay. A part of all ships is looked after anew in every frame, as
// the game does.
struct Bays : InterestManager {
  std::vector<Ref<NetIdentity>> ships;
  std::vector<std::vector<Ref<Connection>>> watchers;
  size_t cursor = 0;

  bool MayObserve(const NetIdentity& identity, const Connection& connection) override {
    const NetIdentity* player = connection.Player();
    return player && player->Get<BenchShip>()->bay == identity.Get<BenchShip>()->bay;
  }
  void Rebuild(NetIdentity& identity, ObserverSet& observers) override {
    for (auto& watcher : watchers[size_t(identity.Get<BenchShip>()->bay)])
      if (watcher) observers.Add(*watcher);
  }
  void OnSpawned(NetIdentity& identity) override {
    ships.push_back(identity);
    if (identity.Owner())
      watchers[size_t(identity.Get<BenchShip>()->bay)].push_back(*identity.Owner());
  }
  void OnLateUpdate() override {
    for (size_t i = 0; i < 28 && !ships.empty(); ++i) {
      auto& next = ships[++cursor % ships.size()];
      if (next) NetServer::Current().RebuildObservers(*next);
    }
  }
};
const Registered<Bays> bays;

struct Fleet : NetworkManager {
  int ships = 0;
  Object& Launch() {
    Object& object = GetWorld().Instantiate(*GetWorld().Template("ship"));
    object.Get<BenchShip>()->bay = ships++ / 2 % bayCount;
    return object;
  }
  void OnPlayerRequest(Connection& connection) override {
    NetServer::Current().AddPlayer(connection, Launch());
  }
  int bayCount = 1;
};

// What the two processes tell each other.
struct Shared {
  std::atomic<int> port, ready;
  std::atomic<bool> isMeasuring, isOver;
  double busyMedian, busy99, processor, framesPerSecond, frame, memory;
};

double ProcessorSeconds() {
  timespec now;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
  return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

void RunServer(Shared& shared, int clients, int ships, double seconds) {
  World world;
  WorldScope scope(world);
  const int bayCount = std::max(1, ships / shipsPerBay);
  auto& fleet = world.Create("Fleet").Add<Fleet>();
  fleet.bayCount = bayCount;
  NetServer& server = NetServer::Current();
  auto& interest = world.Create("Bays").Add<Bays>();
  interest.watchers.resize(size_t(bayCount));
  server.SetInterest(&interest);
  server.maxConnections = clients;
  server.keyFile = AssetsFolder() + "/server.key";
  server.Start("127.0.0.1", 0);
  for (int i = clients; i < ships; ++i) server.Spawn(fleet.Launch());
  shared.port = server.Port();

  FramePacer pacer;
  std::vector<double> busy;
  busy.reserve(size_t(seconds * 130));
  double frames = 0, processorBefore = 0;
  while (frames < seconds) {
    const double passed = pacer.WaitForFrame(60);
    Stopwatch watch;
    world.Step(passed);
    if (shared.isMeasuring) {
      if (busy.empty())
        processorBefore = ProcessorSeconds();
      else
        frames += passed;
      busy.push_back(watch.Milliseconds());
    }
  }
  const double count = double(busy.size() - 1);
  shared.processor = (ProcessorSeconds() - processorBefore) * 1000 / count;
  shared.framesPerSecond = count / frames;
  shared.frame = frames * 1000 / count;
  std::sort(busy.begin(), busy.end());
  shared.busyMedian = busy[busy.size() / 2];
  shared.busy99 = busy[busy.size() * 99 / 100];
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
    uint64_t sum = 0;
    for (auto& client : clients) {
      WorldScope scope(client->world);
      sum += NetClient::Current().BytesReceived();
    }
    return sum;
  };
  while (!shared.isOver) {
    const double passed = pacer.WaitForFrame(30);
    for (int i = 0; i < 5 && int(clients.size()) < count; ++i)
      clients.push_back(std::make_unique<Client>(shared.port));
    for (auto& client : clients) client->Step(passed);
    while (ready < clients.size()) {
      WorldScope scope(clients[ready]->world);
      if (!IsClientReady()) break;
      ++ready, ++shared.ready;
    }
    if (!shared.isMeasuring || before) continue;
    before = received();
    for (auto& client : clients) {
      WorldScope scope(client->world);
      seen += NetClient::Current().objects.Count();
    }
  }
  bytes += received() - before;
}
}  // namespace

int main(int argc, char** argv) {
  int clients = 500, ships = 1000;
  double seconds = 20;
  for (int i = 1; i + 1 < argc; i += 2) {
    if (!std::strcmp(argv[i], "--clients")) clients = std::atoi(argv[i + 1]);
    if (!std::strcmp(argv[i], "--ships")) ships = std::atoi(argv[i + 1]);
    if (!std::strcmp(argv[i], "--seconds")) seconds = std::atof(argv[i + 1]);
  }
  char folder[] = "/tmp/load_bench_XXXXXX";
  SetAssetsFolder(mkdtemp(folder));
  std::filesystem::create_directory(AssetsFolder() + "/templates");
  std::ofstream(AssetsFolder() + "/templates/ship.json")
      << R"({"components": [{"type": "NetIdentity"}, {"type": "BenchShip"}]})";

  auto& shared = *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                            MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
  const pid_t server = fork();
  if (server == 0) {
    RunServer(shared, clients, ships, seconds);
    _exit(0);
  }
  while (!shared.port) usleep(1000);
  std::atomic<uint64_t> bytes = 0;
  std::atomic<size_t> seen = 0;
  std::vector<std::thread> threads;
  const int threadCount = 3;
  for (int i = 0; i < threadCount; ++i)
    threads.emplace_back(
        [&, count = (clients + i) / threadCount] { RunClients(shared, count, bytes, seen); });
  for (int i = 0; i < 60 && shared.ready < clients; ++i) sleep(1);
  sleep(2);
  shared.isMeasuring = true;
  for (auto& thread : threads) thread.join();
  waitpid(server, nullptr, 0);
  std::filesystem::remove_all(folder);
  const double each = std::max(1, clients);
  std::printf(
      "clients=%d ready=%d ships_seen=%.1f busy_ms_p50=%.3f busy_ms_p99=%.3f cpu_ms_mean=%.3f "
      "fps=%.2f frame_ms_mean=%.3f client_bytes_s=%.0f memory_mb=%.1f\n",
      clients, shared.ready.load(), double(seen) / each, shared.busyMedian, shared.busy99,
      shared.processor, shared.framesPerSecond, shared.frame, double(bytes) / each / seconds,
      shared.memory);
  return shared.ready == clients ? 0 : 1;
}
