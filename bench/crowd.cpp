// What honest players notice while others read slowly or not at all. All of them meet in the first
// port, and the server has a process of its own:
//   crowd [--row 0] [--seconds 60]
// Row 1: 60 honest players. Row 2: 80 more, who then read only every 6 s. Row 3: 150, and 200 more
// who pull the plug. Row 4: 100 who steer every 3 s, and one on a phone's slow line. Row 0: all.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <mutex>
#include <sstream>
#include <thread>
#include <utility>
#include <vector>

#include "admin/headless_load_bot_client.h"
#include "arguments.h"
#include "engine/clock.h"
#include "engine/frame_pacer.h"
#include "load_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "own_database.h"
#include "server/server_manager.h"
#include "slow_line.h"
#include "world/ship_route_move.h"

namespace {
// An index below honest is an honest player and the rest are the others, so row 3 has honest
// players 0 to 149 and others 150 to 349.
struct Row {
  const char* what;
  int honest, others;
  enum { Read, ReadRarely, PullThePlug, UseAPhone } othersThen;
};
constexpr Row rows[] = {{"60 honest players", 60, 0, Row::Read},
                        {"60, and 80 who read every 6 s", 60, 80, Row::ReadRarely},
                        {"150, and 200 who pull the plug", 150, 200, Row::PullThePlug},
                        {"100, and one on a slow line", 100, 1, Row::UseAPhone}};
constexpr int framesPerSecond = 60, threadCount = 5;
constexpr double secondsBetweenClicks = 3, sliceSeconds = 15;

// The threads of Play and Register add while the measuring thread takes, hence the lock. Taking
// also empties it, so a slice never sees values of the one before.
class Samples {
 public:
  void Add(double value) {
    std::lock_guard lock(mutex);
    values.push_back(value);
  }
  std::vector<double> Take() {  // sorted
    std::lock_guard lock(mutex);
    std::ranges::sort(values);
    return std::exchange(values, {});
  }

 private:
  std::mutex mutex;
  std::vector<double> values;
};

// The value below which that share of them lies.
double Quantile(const std::vector<double>& sorted, double share) {
  // The index is rounded down: of five values a share of 0.5 takes index 2, and 0.99 gives 3.96,
  // so index 3. Without the test for none, size() - 1 would wrap around.
  return sorted.empty() ? 0 : sorted[size_t(double(sorted.size() - 1) * share)];
}

// The constructor forks, and the child stays inside Run until End raises isOver. It must be
// created before the threads start, because fork takes along only the calling thread.
class Server {
 public:
  Server() {
    process = fork();
    // _exit ends the child without running the exit handlers or flushing the output buffers that
    // it has inherited from its parent.
    if (process == 0) Run(), _exit(0);
    // The port stays 0 until the server is ready. A child that ends before that makes waitpid
    // return something other than 0, and the program gives up instead of waiting for ever.
    while (!shared.port)
      if (usleep(1000), waitpid(process, nullptr, WNOHANG) != 0) std::exit(1);
  }
  void End() {
    shared.isOver = true;
    waitpid(process, nullptr, 0);
  }
  int Port() const { return shared.port; }

  double MemoryInUse() const {  // MB
    size_t total = 0, resident = 0;
    std::ifstream(Concat("/proc/", process, "/statm")) >> total >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
  }
  double NetworkSeconds() const {  // of processor time
    for (auto& task : std::filesystem::directory_iterator(Concat("/proc/", process, "/task"))) {
      std::string text;
      std::getline(std::ifstream(task.path() / "stat"), text);
      const size_t name = text.find("(Network) ");
      if (name == std::string::npos) continue;
      std::istringstream in(text.substr(name + 10));
      // Eleven fields lie between the thread's name and its user time; system time follows. Both
      // are clock ticks: 250 and 50 at 100 ticks a second make 3 seconds.
      for (int i = 0; i < 11; ++i) in >> text;
      double user = 0, system = 0;
      in >> user >> system;
      return (user + system) / double(sysconf(_SC_CLK_TCK));
    }
    return 0;
  }

 private:
  struct Shared {
    std::atomic<int> port;
    std::atomic<bool> isOver;
  };

  void Run() {
    Problems problems;
    World world({.arguments = {"-headless", "-port", "0"}});
    WorldScope scope(world);
    world.LoadScenes({"world", "server"});
    const auto& manager = *world.FindFirst<ServerManager>();
    for (FramePacer pacer; !shared.isOver;) {
      world.Step(pacer.WaitForFrame(framesPerSecond));
      // The server was told port 0, so the system chooses a free one. Publishing it lets the
      // constructor in the parent go on.
      if (manager.IsReady()) shared.port = NetServer::Current().Port();
    }
  }

  // Mapped before the fork, as member initializers run before the constructor's body. A shared
  // mapping is the same memory in both processes afterwards.
  Shared& shared = *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                              MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
  pid_t process;
};

// What happens in a row. It lasts until the process ends.
struct Scene {
  const Row& row;
  const Server& server;
  std::atomic<int> inWorld = 0, connected = 0;
  std::atomic<bool> hasBegun = false;  // the others do what the row says
  std::atomic<uint64_t> phoneBytes = 0;
  Samples roundTrips, registrations, clicks;  // milliseconds
};

// Registers again and again, as strangers do, and takes the time.
void Register(Scene& scene) {
  for (int i = 0;; ++i) {
    World world;
    WorldScope scope(world);
    NetClient& net = NetClient::Current();
    bool isAnswered = false;
    net.connected.Add(world.Create("Network").Add<NetworkManager>(), [&] {
      net.Send(RegisterMessage{Concat("new_", getpid(), '_', i), std::string(64, 'a')});
    });
    net.Handle<RegisterResponseMessage>([&](auto&) { isAnswered = true; });
    net.Connect("127.0.0.1", uint16_t(scene.server.Port()));
    const Stopwatch watch;
    FramePacer pacer;
    while (!isAnswered && watch.Seconds() < 20) world.Step(pacer.WaitForFrame(framesPerSecond));
    // An attempt without an answer counts too, with about 20,000 ms, so that a stuck server shows
    // in the median.
    scene.registrations.Add(watch.Milliseconds());
    sleep(1);
  }
}

struct Player {
  LoadClient client;
  const bool isHonest;
  Stopwatch sinceLook = {}, sinceClick = {};
  bool isWaiting = false;
  int side = 1;
  Vec2 home = {};

  // Sails to and fro. The ship has answered once it turns.
  void Steer(Samples& clicks) {
    World& world = client.world;
    NetIdentity* own = LocalPlayer();
    if (!client.isInWorld || !own) return;
    auto& ship = *own->Get<ShipRouteMove>();
    if (auto* bot = world.FindFirst<HeadlessLoadBotClient>()) {
      world.Destroy(&bot->GetObject());
      home = ship.GetObject().Position().XY();
    }
    const bool isLate = sinceClick.Seconds() >= secondsBetweenClicks;
    // A positive product means that the ship turned the ordered way: side -1 and x -0.5 give 0.5.
    // An order without an answer is entered when the next is due, with at least 3000 ms.
    if (isWaiting && (isLate || ship.MoveDirForVisual().x * float(side) > 0.1f)) {
      clicks.Add(sinceClick.Milliseconds());
      isWaiting = false;
    }
    if (!isLate) return;
    sinceClick.Restart();
    side = -side;
    isWaiting = true;
    ship.OrderMove(home + Vec2(float(side * 12), 0));
  }
};

// Steps its share of the players.
void Play(Scene& scene, int first) {
  const Row& row = scene.row;
  std::unique_ptr<SlowLine> line;
  std::vector<std::unique_ptr<Player>> players;
  for (int i = first; i < row.honest + row.others; i += threadCount) {
    const bool isHonest = i < row.honest;
    if (!isHonest && row.othersThen == Row::UseAPhone)
      line = std::make_unique<SlowLine>(scene.server.Port());
    // Honest players have the lower indices, so line is still null for them and only the phone
    // goes through it.
    players.emplace_back(
        new Player{{line ? line->Port() : scene.server.Port(), i + 1, scene.inWorld}, isHonest});
  }
  // Creating many clients takes time, which their first step shouldn't have to catch up.
  for (auto& player : players) player->sinceLook.Restart();
  Stopwatch sinceSample;
  int connectedBefore = 0;
  for (FramePacer pacer;;) {
    pacer.WaitForFrame(framesPerSecond);
    const bool isSampling = sinceSample.Seconds() > 1;
    if (isSampling) sinceSample.Restart();
    int connected = 0;
    for (auto& player : players) {
      // Once the row has begun, one who pulled the plug is never stepped again, and one who reads
      // rarely gets a single step with all of his 6 seconds. Nothing here closes their
      // connections.
      const double passed = player->sinceLook.Seconds();
      if (!player->isHonest && scene.hasBegun &&
          (row.othersThen == Row::PullThePlug || (row.othersThen == Row::ReadRarely && passed < 6)))
        continue;
      player->sinceLook.Restart();
      player->client.world.Step(passed);
      WorldScope scope(player->client.world);
      const NetClient& net = NetClient::Current();
      const bool isPhone = !player->isHonest && row.othersThen == Row::UseAPhone;
      if (row.othersThen == Row::UseAPhone) {
        Samples ignored;
        player->Steer(isPhone ? scene.clicks : ignored);
      }
      if (isPhone) scene.phoneBytes = net.BytesReceived();
      if (!player->isHonest && !isPhone) continue;
      connected += net.IsConnected();
      if (isSampling && player->isHonest) scene.roundTrips.Add(net.RoundTripTime() * 1000);
    }
    // Adds only this thread's change: 20 before and 18 now make -2. The sum over all threads stays
    // right without a reset.
    scene.connected += connected - std::exchange(connectedBefore, connected);
  }
}

void Measure(const Row& row, double seconds) {
  Problems problems;
  // Neither the server nor the scene is ever deleted: the detached threads use both until the
  // process ends.
  auto& server = *new Server;
  auto& scene = *new Scene{row, server};
  for (int i = 0; i < threadCount; ++i) std::thread([&, i] { Play(scene, i); }).detach();
  std::thread([&] { Register(scene); }).detach();

  const int players = row.honest + row.others;
  const Stopwatch login;
  while (scene.inWorld < players && login.Seconds() < 60 + players) usleep(10'000);
  std::printf("%s: in_world=%d login_s=%.0f\n", row.what, scene.inWorld.load(), login.Seconds());
  // The slice from -15 shows the row before the others misbehave; 60 seconds make five slices,
  // from -15 to 45.
  for (double start = -sliceSeconds; start < seconds; start += sliceSeconds) {
    scene.hasBegun = start >= 0;
    // Drops what came in during the login or while the last slice was printed.
    scene.roundTrips.Take(), scene.registrations.Take(), scene.clicks.Take();
    const uint64_t bytes = scene.phoneBytes;
    const double network = server.NetworkSeconds();
    const Stopwatch watch;
    double memory = 0;
    while (watch.Seconds() < sliceSeconds) {
      usleep(100'000);
      memory = std::max(memory, server.MemoryInUse());
    }
    const auto roundTrips = scene.roundTrips.Take(), clicks = scene.clicks.Take();
    std::printf(
        "  from_s=%-4.0f network_thread=%.1f%% memory_mb=%.0f connected=%d round_trip_ms_p50=%.0f "
        "round_trip_ms_p99=%.0f register_ms=%.0f",
        start, (server.NetworkSeconds() - network) / watch.Seconds() * 100, memory,
        scene.connected.load(), Quantile(roundTrips, 0.5), Quantile(roundTrips, 0.99),
        Quantile(scene.registrations.Take(), 0.5));
    if (row.othersThen == Row::UseAPhone)
      std::printf(" phone_bytes_s=%.0f phone_clicks=%zu phone_answer_ms_p50=%.0f late=%td",
                  double(scene.phoneBytes - bytes) / watch.Seconds(), clicks.size(),
                  Quantile(clicks, 0.5),
                  std::ranges::count_if(clicks, [](double answer) { return answer > 1000; }));
    std::printf("\n");
    // The process ends with _exit, which would lose whatever is still buffered.
    std::fflush(stdout);
  }
  server.End();
}
}  // namespace

int main(int, char** argv) {
  int row = 0;
  double seconds = 60;
  ReadArguments(argv, {{"--row", &row}, {"--seconds", &seconds}});
  EnsureDatabase(argv);
  char folder[] = "/tmp/crowd_bench_XXXXXX";
  // mkdtemp fills in the name in place, so folder is the real path from here on. The rows'
  // processes inherit the variable.
  setenv("XDG_DATA_HOME", mkdtemp(folder), true);
  for (int i = 0; i < int(std::size(rows)); ++i) {
    if (row && row != i + 1) continue;
    // A process for each row ends its detached threads with it, so that one row doesn't load the
    // next.
    const pid_t process = fork();
    if (process == 0) Measure(rows[i], seconds), _exit(0);
    waitpid(process, nullptr, 0);
  }
  std::filesystem::remove_all(folder);
}
