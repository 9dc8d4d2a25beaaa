/*
 * Starts the sea with the server's population scene and checks how ships, animals and glitters
 * fill the maps. Two further tests use the same simulated sea: one sinks ships until an admiral
 * appears and follows who hears of him, the other gives a spawner a missing template and an
 * unknown map. Counts are taken on the server, by map or over all network objects.
 */
#include <map>

#include "engine/log.h"
#include "guilds/guild_island_spawner.h"
#include "net/record.h"
#include "npc/animal_entity.h"
#include "npc/animal_spawner.h"
#include "npc/glitter_entity.h"
#include "npc/npc_ship.h"
#include "protocol/notice_messages.h"
#include "world/edge_spawn_safety.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

// The sea as the real server fills it.
struct SeaPopulation : testing::Test {
  template <class T>
  std::map<std::string, int> CountByMap() {
    // Maps without any such object get no entry, so comparing whole tables also finds objects on a
    // map that should have none.
    std::map<std::string, int> count;
    sea.server.ForEach<T>([&](T& one) { ++count[one.mapId]; });
    return count;
  }

  Sea sea{{"world", "server/population"}};
};

TEST_F(SeaPopulation, FillsEveryMapBitByBit) {
  size_t before = 0;
  double fullAt = 0;
  sea.StepFor(9, [&] {
    const size_t now = NetServer::Current().objects.Count();
    // The difference is unsigned, so a shrinking count would wrap to a huge number and fail as
    // well. At two a step, 985 objects need at least 493 steps.
    EXPECT_LE(now - before, 2u);
    if (now > before) fullAt = sea.time;
    before = now;
  });
  // 220 ships, 240 animals and 525 glitters, as the tables below add up.
  EXPECT_EQ(before, 985u);
  EXPECT_GE(fullAt, 8.2);

  std::map<std::string, int> ships{{"TropicalMap", 20}}, animals, glitters{{"TropicalMap", 25}};
  for (int region = 1; region <= 10; ++region)
    for (const char* half : {"-1", "-2"}) {
      const std::string map = std::to_string(region) + half;
      ships[map] = 10;
      animals[map] = 12;
      glitters[map] = 25;
    }
  EXPECT_EQ(CountByMap<NpcShip>(), ships);
  EXPECT_EQ(CountByMap<AnimalEntity>(), animals);
  EXPECT_EQ(CountByMap<GlitterEntity>(), glitters);

  const Grid* grid = sea.server.FindFirst<Grid>();
  sea.server.ForEach<MapResident>([&](MapResident& one) {
    // The resident interface is not itself a component; the cast throws if something that lives on
    // a map isn't one.
    const Object& object = dynamic_cast<Component&>(one).GetObject();
    const Vec3 place = object.Position();
    const BoxCollider& bounds = *MapZoneManager::GetMapBounds(one.HomeMapId());
    const Vec3 fromMiddle = place - bounds.WorldBounds().center,
               half = bounds.WorldBounds().halfSize;
    EXPECT_LE(std::abs(fromMiddle.x), half.x - 2) << object.name;
    EXPECT_LE(std::abs(fromMiddle.y), half.y - 2) << object.name;
    EXPECT_TRUE(EdgeSpawnSafety::IsSafeSpawnPosition(grid, &bounds, place.XY())) << object.name;
    // Glitters may lie close to guild islands, so they are spared the last check.
    if (object.Get<GlitterEntity>()) return;
    EXPECT_FALSE(GuildIslandSpawner::IsNearGuildIsland(one.HomeMapId(), place, 7)) << object.name;
  });
}

TEST_F(SeaPopulation, AnAdmiralAvengesTwentyShips) {
  const auto join = [&](const char* map) -> World& {
    World& player = sea.Join();
    sea.ServerShip(player).SetPlayerInfo("Anne", int(sea.clients.size()));
    sea.ServerShip(player).Get<MapZoneManager>()->ServerTeleportToMap(map, 0, 0);
    return player;
  };
  World &hunter = join("1-2"), &neighbour = join("3-2"), &stranger = join("2-2");
  std::map<World*, std::string> news;
  for (World* player : {&hunter, &neighbour, &stranger}) {
    WorldScope scope(*player);
    NetClient::Current().Handle<AdmiralSpawnAnnouncementMessage>([&news, player](auto& message) {
      // Appending instead of assigning makes a second announcement show up as a longer text.
      news[player] += *message.admiralName + " on " + *message.mapId;
    });
  }
  sea.StepFor(3);

  const auto findAdmiral = [&] {
    NpcShip* found = nullptr;
    sea.server.ForEach<NpcShip>([&](NpcShip& ship) {
      if (ship.isAdmiralBoss && !ship.isDead) found = &ship;
    });
    return found;
  };
  Connection& attacker = *sea.ServerShip(hunter).Owner();
  Vec3 wreck;
  // Sinks the ships of both maps in turn.
  const auto sinkAll = [&](int most) {
    for (const char* map : {"1-1", "1-2"})
      sea.server.ForEach<NpcShip>([&](NpcShip& ship) {
        // The count comes last in the condition, so ships that are passed over don't use it up.
        // With ten ships on each map, 19 takes all of 1-1 and nine of 1-2; the twentieth then
        // sinks on 1-2, where the admiral must appear.
        if (ship.mapId != map || ship.isDead || ship.isAdmiralBoss || most-- <= 0) return;
        wreck = ship.GetObject().Position();
        ship.TakeDamage(+ship.hp, attacker, false, false);
      });
  };
  sinkAll(19);
  EXPECT_FALSE(findAdmiral());
  sinkAll(1);
  NpcShip* admiral = findAdmiral();
  ASSERT_TRUE(admiral);
  EXPECT_EQ(admiral->npcName, "Captain Coalbrow");
  EXPECT_EQ(admiral->mapId, "1-2");
  EXPECT_EQ(admiral->hp, 30000);
  EXPECT_LT((admiral->GetObject().Position() - wreck).Length(), 1);
  sea.StepFor(0.2);
  EXPECT_EQ(news[&hunter], "Captain Coalbrow on 1-2");
  EXPECT_EQ(news[&neighbour], "Captain Coalbrow on 1-2");
  EXPECT_EQ(news[&stranger], "");

  // Gives the sunk ships time to return, so that there are twenty to sink again.
  sea.StepFor(31);
  sinkAll(19);
  admiral->TakeDamage(30000, attacker, false, false);
  const Ref<NpcShip> sunk = admiral;
  // This is the twentieth sinking of the round, but 19 of them fell in the admiral's lifetime, so
  // it counts as the first.
  sinkAll(1);
  EXPECT_FALSE(findAdmiral()) << "sinkings don't count while he lives";
  sea.StepFor(5.1);
  EXPECT_FALSE(sunk);
}

TEST(MapSpawner, GoesOnWithoutAMissingTemplateOrSea) {
  // Declared before the sea, so it is already listening when the sea is built and outlives it.
  LogCapture log;
  Sea sea;
  struct Spawner : AnimalSpawner {
    std::vector<Kind> Kinds() const override {
      const SetUp nothing = [](Object&, const std::string& map) { EXPECT_FALSE(map.empty()); };
      return {{"Whale", "NoSuchTemplate", 3, nothing}, {"Orcas", "Orcas", 2, nothing}};
    }
  };
  auto& spawner = sea.server.Create("Spawner").Add<Spawner>();
  spawner.extraMapIds = {"", "1-2", "nowhere"};
  sea.StepFor(0.1);
  // Two orcas on each of three maps: 1-2, nowhere and the one the spawner has besides the extra
  // ids. The empty id is passed over, and the map without bounds is filled all the same.
  EXPECT_EQ(NetServer::Current().objects.Count(), 6u);
  EXPECT_EQ(log.Count("Whale has no template"), 3);
  EXPECT_EQ(log.Count("[nowhere] SeaBounds not found! Animals will spawn"), 1);
  spawner.SpawnForMap("2-1");
  EXPECT_EQ(NetServer::Current().objects.Count(), 8u);
  EXPECT_EQ(log.Count("SeaBounds not found"), 1);
  // The spawner owns what it has spawned, including the two added by hand, and takes them along
  // when destroyed.
  sea.server.Destroy(&spawner.GetObject());
  sea.Step();
  EXPECT_EQ(NetServer::Current().objects.Count(), 0u);
}

}  // namespace
