// What a frame costs a player's client while it draws many ships that sail around its own, in full
// HD; then while they fire at each other, with ten sounds and 500 particles, and behind a large
// window, a shop of 1,200 elements; and at last a sea with 30 computer ships alone:
//   drawing [--ships 100] [--seconds 10] [--pictures 0]
// It is the processor time of the main thread without the drawing library, which depends on the
// graphics card: the library draws only the pictures, which "--pictures 1" saves in this folder.
#include <SDL.h>
#include <dlfcn.h>
#include <time.h>

#include <algorithm>
#include <cstdio>
#include <vector>

#include "allocations.h"
#include "arguments.h"
#include "combat/cannonball_projectile.h"
#include "combat/elmo_projectile.h"
#include "combat/rocket_projectile.h"
#include "engine/draw/particles.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/sound/sound_source.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "world/npc_route_move.h"
#include "world/ship_route_move.h"

// Sails a server world and a client world in one thread and times the client's step alone. Sea
// owns both worlds, the network between them and a simulated clock; its Step runs the server
// first, then the client between two readings of this thread's processor time. Measure collects
// the readings, while the counts of batches and allocations start from zero in each Step. The
// server's world is current for as long as a Sea lives, so work on the client opens a WorldScope
// of its own.
static double Milliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

// The program's own definition goes before the library's.
static bool draws = false;
// Step sets this back to zero, so what Measure prints is the count of its last frame, not a mean.
static long batches = 0;
extern "C" int SDL_RenderGeometry(SDL_Renderer* renderer, SDL_Texture* texture,
                                  const SDL_Vertex* corners, int cornerCount, const int* indices,
                                  int indexCount) {
  // RTLD_NEXT looks for the library's function behind this one; a plain lookup by name could find
  // this definition again and call itself without end.
  static const auto real = decltype(&SDL_RenderGeometry)(dlsym(RTLD_NEXT, "SDL_RenderGeometry"));
  ++batches;
  return draws ? real(renderer, texture, corners, cornerCount, indices, indexCount) : 0;
}

namespace {
constexpr double frame = 1 / 60.0;

struct Shipyard : NetworkManager {
  void OnPlayerRequest(Connection& connection) override {
    NetServer::Current().AddPlayer(connection, Build(GetWorld(), 0));
  }
  static Vec2 InView(World& world) {
    return {world.random.Float(-12, 12), world.random.Float(-6, 6)};
  }
  // Number 0 is the player's own ship, in the middle of the view; the others get a random place.
  // The number also varies the labels: ship 20 has player id 21, no guild tag, medal 1 and sprite
  // 121.
  static Object& Build(World& world, int number) {
    Object& ship =
        world.Instantiate(*world.Template("Player"), Vec3(number ? InView(world) : Vec2()));
    auto& identity = *ship.Get<ShipRouteMove>();
    identity.SetPlayerInfo("Captain " + std::to_string(number), number + 1);
    identity.SetGuildTag(number % 2 ? "SEA" : "");
    identity.SetMedalIndex(number % 19);
    identity.SetBpMedalSpriteId(101 + number % 61);
    return ship;
  }
  static Object& BuildPirate(World& world) {
    Object& ship = world.Instantiate(*world.Template("NpcSloop"), Vec3(InView(world)));
    world.Destroy(ship.Get<NpcAutoWander_UseShipRouteMove>());  // it would leave the view
    ship.Get<NpcShip>()->mapId = "1-1";
    return ship;
  }
};

// Ten ships that leave a wake and make a noise.
void BeginNoise(World& client) {
  Object& noisy = client.Create("Noise");
  for (int i = 0; i < 10; ++i) {
    Object& ship = client.Create("Ship", &noisy);
    ship.SetPosition(Vec3(Shipyard::InView(client)));
    auto& noise = ship.Add<SoundSource>();
    noise.sound = "repairsoung";
    noise.loop = true;
    noise.Play();
    auto& wake = ship.Add<Particles>();
    wake.limit = 50;
    wake.rate = 60;
    wake.wandering = 0.02f;
    wake.size = {{0, 0.5f}, {0.35f, 1.15f}, {1, 1.65f}};
    wake.opacity = {{0, 1}, {0.35f, 0.45f}, {1, 0}};
    // The position is copied now, because the local `ship` is out of scope when particles are
    // made; the world is held by reference for its random numbers.
    wake.make = [&client, at = ship.Position().XY()] {
      return Particles::Particle{at, client.random.InUnitCircle(), 2, 0.1f};
    };
  }
}

// Keeps about 80 balls, ten rockets and ten fireballs in the air: each flies for a second.
void Fire(World& client) {
  // The spawn functions below are given no world, so the client's has to be the current one.
  WorldScope scope(client);
  std::vector<Object*> ships;
  client.ForEach<ShipRouteMove>([&](ShipRouteMove& ship) { ships.push_back(&ship.GetObject()); });
  const auto any = [&](size_t count) {
    return ships[size_t(client.random.Int(0, int(std::min(ships.size(), count))))];
  };
  Object *shooter = any(100), *target = any(10);  // which soon stand in lightning
  if (shooter == target) return;
  const Vec3 from = shooter->Position();
  // At 60 frames a second this makes 20 volleys of four, thus 80 balls.
  if (client.frame % 3 == 0)
    CannonballProjectile::SpawnVolleyTracking(from, *target, 4, false, 1500, Color(), shooter,
                                              false, false, true);
  // Frames 1 and 4 of six both leave 1 when divided by three, so rockets and fireballs begin in
  // frames without a volley, ten of each a second.
  if (client.frame % 6 == 1)
    RocketProjectile::SpawnRocketTracking(from, *target, shooter, 5000, Color());
  if (client.frame % 6 == 4) ElmoProjectile::SpawnElmoTracking(from, *target, shooter);
}

int ShotsInTheAir(World& client) {
  int count = 0;
  client.ForEach<FlyingShot>([&](FlyingShot&) { ++count; });
  return count;
}

void OpenShop(World& client) {
  Object& canvas = client.Create("Shop");
  canvas.Add<Canvas>().order = 300;
  for (int i = 0; i < 400; ++i) {
    Object& item = client.Instantiate(*client.Template("button"), &canvas);
    // Twenty columns and twenty rows: item 0 lies at (-850, -475), item 399 at (860, 475), with
    // gaps of 4 between the buttons. Button, text and icon make three elements of each item.
    item.Get<RectTransform>()->SetPlace(
        {.position = {float(i % 20) * 90 - 850, float(i / 20) * 50 - 475}, .sizeDelta = {86, 46}});
    item.Child("Text")->Get<Text>()->SetText("Item " + std::to_string(i));
    auto& icon = client.Create("Icon", &item);
    icon.Add<RectTransform>().SetPlace({.position = {-30, 0}, .sizeDelta = {16, 16}});
    icon.Add<Image>();
  }
}

// A server with ships that keep sailing, and the client of one of them.
class Sea {
 public:
  // The server listens and has its ships before the client connects. Player ships count from 1,
  // because number 0 is built when the client asks for its player; `shipCount` includes that one.
  explicit Sea(int shipCount, int pirateCount = 0) {
    server.LoadScenes({"world"});
    server.Create("Shipyard").Add<Shipyard>();
    NetServer& net = NetServer::Current();
    net.makeTransport = [this] { return network.MakeServer(); };
    net.Start("127.0.0.1", 0);
    for (int i = 1; i < shipCount; ++i) {
      Object& ship = Shipyard::Build(server, i);
      net.Spawn(ship);
      ships.push_back(ship.Get<ShipRouteMove>());
    }
    for (int i = 0; i < pirateCount; ++i) {
      Object& ship = Shipyard::BuildPirate(server);
      net.Spawn(ship);
      pirates.push_back(ship.Get<NpcRouteMove>());
    }
    const uint16_t port = net.Port();

    WorldScope scope(client);
    Stage::Get().Open(Screen::InMemory(1920, 1080));
    client.LoadScenes({"world", "client"});
    for (const char* beforeTheGame : {"SailWithoutLogin", "LoginCanvas"})
      if (Object* object = client.FindAny(beforeTheGame)) client.Destroy(object);
    NetClient& own = NetClient::Current();
    own.makeTransport = [this] { return network.MakeClient(); };
    own.connected.Add(client.Create("Network").Add<NetworkManager>(), [&] { own.AskForPlayer(); });
    own.Connect("127.0.0.1", port);
  }

  // The clock moves first, as the network reads it. The server's step and the firing come before
  // the timer starts, so the cost of launching shots stays out of the result, while that of their
  // flight is in it.
  double Step() {  // the client's milliseconds
    time += frame;
    // Each ship gets a new target every 180 frames, or three seconds, and the index spreads them:
    // in frame 170 it is the turn of index 10.
    for (size_t i = 0; i < ships.size(); ++i)
      if ((server.frame + i) % 180 == 0) ships[i]->ServerSetTarget(Shipyard::InView(server));
    for (size_t i = 0; i < pirates.size(); ++i)
      if ((server.frame + i) % 180 == 0) pirates[i]->ServerSetTarget(Shipyard::InView(server));
    server.Step(frame);
    if (isBattle) Fire(client);
    allocations = batches = 0;
    const double start = Milliseconds();
    client.Step(frame);
    return Milliseconds() - start;
  }

  // Three seconds go unmeasured, so that the scene can settle. Seconds are those of the simulated
  // clock: ten of them are about 600 frames, however long these take.
  void Measure(const char* what, double seconds, const char* picture) {
    for (double end = time + 3; time < end;) Step();
    if (picture) {
      draws = true;
      Step();
      draws = false;
      WorldScope scope(client);
      Stage::Get().GetScreen()->SavePicture(picture);
    }
    std::vector<double> busy;
    long allocated = 0;
    for (double end = time + seconds; time < end;) {
      busy.push_back(Step());
      allocated += allocations;
    }
    std::sort(busy.begin(), busy.end());
    // Of 600 sorted frames these are numbers 300 and 594, counted from zero. `seconds` must allow
    // at least one frame, or there is nothing to index.
    std::printf("%s: %.2f ms a frame (median), %.2f ms (99 %%), %ld batches, %.1f allocations\n",
                what, busy[busy.size() / 2], busy[busy.size() * 99 / 100], batches,
                double(allocated) / double(busy.size()));
  }

  double time = 0;
  bool isBattle = false;
  // Declared before the worlds and so destroyed after them, since their transports come from it.
  MemoryNetwork network{[this] { return time; }};
  World server, client{WorldSetup{.headless = false}};
  WorldScope serverScope{server};
  std::vector<ShipRouteMove*> ships;
  std::vector<NpcRouteMove*> pirates;
};
}  // namespace

int main(int, char** argv) {
  int ships = 100, pictures = 0;
  double seconds = 10;
  ReadArguments(argv, {{"--ships", &ships}, {"--seconds", &seconds}, {"--pictures", &pictures}});
  const auto picture = [&](const char* file) { return pictures ? file : nullptr; };
  Sea sea(ships);
  sea.Measure("Ships in view", seconds, picture("ships.png"));
  sea.isBattle = true;
  sea.Measure("They fire at each other", seconds, picture("battle.png"));
  std::printf("  with %d shots in the air\n", ShotsInTheAir(sea.client));
  // Shots still in the air end in the unmeasured seconds of the next Measure.
  sea.isBattle = false;
  {
    WorldScope scope(sea.client);
    BeginNoise(sea.client);
  }
  sea.Measure("With ten sounds and 500 particles", seconds, nullptr);
  {
    WorldScope scope(sea.client);
    sea.client.Destroy(sea.client.FindAny("Noise"));
    OpenShop(sea.client);
  }
  sea.Measure("Behind a shop", seconds, picture("shop.png"));
  // With a ship count of 1 the constructor's loop adds none. The first Sea still exists but is no
  // longer stepped.
  Sea(1, 30).Measure("30 computer ships", seconds, picture("pirates.png"));
}
