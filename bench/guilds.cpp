// What the war for the guild islands costs the server, without the network's own part:
//   tools/with_database --temporary build/release/bench/guilds [--players 200] [--seconds 20]
// Players of all guilds fire at the towers of eight islands, whose 75 owners watch them in their
// windows. Then the database answers nobody for as long again, and at last all islands fall within
// a second. Where other programs are at work they lengthen single frames, even in processor time:
// put "chrt -f 1" before the program.
#include <time.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "arguments.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/clock.h"
#include "fleet.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_tower.h"
#include "guilds/guild_system.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "player/player_inventory.h"
#include "protocol/guild_island_messages.h"
#include "visibility/match_distance_interest_management.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

namespace {
// Steps one server and its clients in a single thread by a simulated clock and times the server's
// step alone. The database gets its guilds and islands first; then Fleet connects the clients,
// whom Shipyard equips as they ask for a ship. The lambda `run` drives each phase: clients, clock,
// the phase's own action, then the server. The order of the phases matters, for the first one
// gives ships and towers the time to appear before the towers are collected.
constexpr int owners = 75, reloadFrames = 150;
constexpr double frame = 1 / 60.0;
constexpr char ammo[] = "ammo_explosive";

// The first players own the islands; the others lie around these.
struct Shipyard : NetworkManager {
  // Ids follow the order of the requests. main treats clients 0 to 74 as the owners, which fits
  // ids 1 to 75 as long as requests arrive in the order of connecting.
  void OnPlayerRequest(Connection& connection) override {
    const int playerId = ++count;
    const auto islands = GetWorld().FindAll<GuildIslandSpawner>();
    const GuildIslandSpawner& island = *islands[size_t(playerId) % islands.size()];
    // The id serves as an angle in radians. With eight islands, successive players at the same one
    // are 8 apart, about 1.72 beyond a full turn, so they spread over an ellipse.
    const float angle = float(playerId);
    const Vec2 place =
        island.GetObject().Position().XY() + Vec2{6.5f * std::cos(angle), 5 * std::sin(angle)};
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(place));
    ship.Get<MapZoneManager>()->currentMapId = island.MapId();
    NetServer::Current().AddPlayer(connection, ship);
    ship.Get<ShipRouteMove>()->SetPlayerInfo(Concat("Player", playerId), playerId);
    auto& health = *ship.Get<PlayerHealth>();
    health.hp = health.maxHp = 2'000'000'000;
    auto& bag = *ship.Get<PlayerInventory>();
    bag.AddToActive("cannon_50pound", 25);
    bag.AddAmmo(ammo, 1'000'000'000);
    const bool isOwner = playerId <= owners;
    // Needs a GuildSystem in the world, so main has to add it before the server's first step.
    GetWorld().FindFirst<GuildSystem>()->SetPlayerGuildTag(playerId, isOwner ? "AAA" : "BBB",
                                                           isOwner ? 1 : 2);
  }
  int count = 0;
};

std::vector<NpcShip*> Towers(World& server) {
  std::vector<NpcShip*> towers;
  server.ForEach<GuildIslandTower>(
      [&](GuildIslandTower& tower) { towers.push_back(tower.Get<NpcShip>()); });
  return towers;
}

double ThreadMilliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

// Sends a command for the nearest living tower; the server works out the attack in its own step,
// inside the measured time. A client that is not ready, or knows no living tower, does nothing.
void Fire(World& client) {
  WorldScope scope(client);
  if (!IsClientReady()) return;
  NetIdentity* target = nullptr;
  float nearest = INFINITY;
  client.ForEach<GuildIslandTower>([&](GuildIslandTower& tower) {
    const float distance =
        Distance(tower.GetObject().Position().XY(), LocalPlayer()->GetObject().Position().XY());
    if (tower.Get<NpcShip>()->isDead || distance >= nearest) return;
    nearest = distance;
    target = tower.Identity();
  });
  if (target) LocalPlayer()->Get<NpcClickAttack>()->CmdAttackNpc(target, ammo);
}
}  // namespace

int main(int, char** argv) {
  int players = 200;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  players += owners;
  const auto connectionString = DatabaseManager::TryGetServerConnectionString();
  if (!connectionString || !EnsureTables(*connectionString)) return 1;
  DatabaseConnection db(*connectionString);
  db.Execute(
      "REPLACE INTO guilds (id, name, tag, leader_id) VALUES (1, 'A', 'AAA', 1), "
      "(2, 'B', 'BBB', 100)");
  for (const char* island : {"5-1", "5-2", "6-1", "6-2", "7-1", "7-2", "8-1", "8-2"})
    db.Execute("REPLACE INTO guild_islands VALUES (@id, 1, 1)", {{"id", island}});

  Fleet<Shipyard> fleet(players);
  World& server = fleet.server;
  server.Create("DatabaseManager").Add<DatabaseManager>();
  server.Create("GuildSystem").Add<GuildSystem>();
  // Takes the place of the Horizon that Fleet has set, so that this class decides who sees what.
  NetServer::Current().SetInterest(
      &server.Create("Interest").Add<MatchDistanceInterestManagement>());

  size_t snapshotSize = 0;
  {
    WorldScope scope(fleet.clients[0]);
    NetClient::Current().Handle<GuildIslandSnapshotMessage>([&](auto& snapshot) {
      Writer out;
      snapshotSize = std::max(snapshotSize, EncodeMessage(out, snapshot).size());
    });
  }
  int64_t frames = 0;
  const auto run = [&](const char* name, double length, auto&& each) {
    std::vector<double> busy;
    double work = 0;  // of the longest frame, without what other programs took of it
    for (double end = fleet.time + length; fleet.time < end; ++frames) {
      // Each attacker fires once in 151 frames, one more than the reload takes, and its index sets
      // its turn: 200 attackers make one or two shots a frame.
      for (int i = owners; i < players; ++i)
        if ((frames + i) % (reloadFrames + 1) == 0) Fire(fleet.clients[size_t(i)]);
      for (World& client : fleet.clients) client.Step(frame);
      fleet.time += frame;
      each();
      const double before = ThreadMilliseconds();
      Stopwatch watch;
      server.Step(frame);
      // This counts waits inside the step as well, unlike the processor time below.
      busy.push_back(watch.Milliseconds());
      work = std::max(work, ThreadMilliseconds() - before);
    }
    std::sort(busy.begin(), busy.end());
    std::printf("%s busy_ms_p50=%.3f busy_ms_p99=%.3f busy_ms_most=%.3f work_ms_most=%.3f\n", name,
                busy[busy.size() / 2], busy[busy.size() * 99 / 100], busy.back(), work);
  };
  run("start", 8, [] {});
  for (int i = 0; i < owners; ++i) {
    WorldScope scope(fleet.clients[size_t(i)]);
    NetClient::Current().Send(GuildIslandSubscribeMessage{true});
  }
  const auto towers = Towers(server);
  int64_t damage = 0;
  // Refills a tower at half its strength or below and counts what it had lost: with 480 left of
  // 1,000 it adds 520. Losses not yet refilled stay out of the sum.
  const auto holdOut = [&] {  // nobody wins for now
    for (NpcShip* tower : towers) {
      if (tower->hp > tower->maxHp / 2) continue;
      damage += tower->maxHp - tower->hp;
      tower->hp = +tower->maxHp;
    }
  };
  run("war", seconds, holdOut);

  // A WRITE lock shuts other MySQL sessions out of these tables, so their queries wait until this
  // connection, which must stay open, unlocks them.
  db.Execute(
      "LOCK TABLES guilds WRITE, guild_islands WRITE, guild_island_towers WRITE, "
      "player_data WRITE");
  run("silent_database", seconds, holdOut);
  db.Execute("UNLOCK TABLES");

  Connection& victor = *server.FindAll<ShipRouteMove>().back()->Owner();
  size_t sunk = 0;
  // One tower falls in each frame, up to 60 in a second; the rest of the three seconds shows what
  // follows from it.
  run("all_fall", 3, [&] {  // within a second
    if (sunk < towers.size()) towers[sunk++]->TakeDamage(1'000'000, victor, false, false);
  });
  std::printf("players=%d towers=%zu damage=%lld snapshot_bytes=%zu\n", players, towers.size(),
              static_cast<long long>(damage), snapshotSize);
}
