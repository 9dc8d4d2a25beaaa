/*
 * Puts glitter into the sea on the server and checks who may pick it up, where it returns and what
 * it gives. Pickups are reached in three ways: by a client's command, by a ship lying on the
 * glitter without asking, and by calling the server's method directly. A pickup shows as isActive
 * turning false, and the same object becomes active again later.
 */
#include "npc/glitter_entity.h"

#include <set>

#include "engine/draw/sprite_renderer.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

GlitterEntity& SpawnGlitter(World& server, Vec2 place) {
  Object& object = server.Instantiate(*server.Template("GlitterPrefab"), Vec3(place));
  NetServer::Current().Spawn(object);
  return *object.Get<GlitterEntity>();
}

// Members are built in the order of their declaration: the sea, the two players, the glitter and
// its place. The constructor then moves both ships far away, so that no test starts with one in
// reach.
struct GlitterTest : testing::Test {
  GlitterTest() {
    for (World* player : {&anne, &ben}) Place(*player, {20, -20});
    sea.StepFor(0.5);
  }
  void Place(World& player, Vec2 place) {
    sea.ServerShip(player).ForceTeleportSnap(Vec3(place), 0);
  }
  // As a client that has made up its mind, whatever it sees.
  void Demand(World& player) {
    WorldScope scope(player);
    // The lookup runs in the player's world, and a client that does not have the glitter sends
    // nothing.
    if (NetIdentity* seen = FindSpawned(glitter.NetId()))
      seen->Get<GlitterEntity>()->CmdRequestPickup();
  }

  Sea sea;
  World &anne = sea.Join(), &ben = sea.Join();
  GlitterEntity& glitter = SpawnGlitter(sea.server, {5, 2.25f});
  const Vec2 place = glitter.GetObject().Position().XY();
};

TEST_F(GlitterTest, BelongsToAShipThatRestsOnIt) {
  const auto isTakenWithin = [&](double seconds) {
    sea.StepFor(seconds, [&] { Demand(anne); });
    return !glitter.isActive;
  };
  Place(anne, place + Vec2{3, 0});
  EXPECT_FALSE(isTakenWithin(2)) << "too far away";
  // The reach ends between 0.5, which succeeds at the end of this test, and 0.6.
  Place(anne, place + Vec2{0.6f, 0});
  EXPECT_FALSE(isTakenWithin(2)) << "just too far away";

  Place(anne, place - Vec2{3, 0});
  sea.StepFor(0.5);
  // The click sends the ship six units across the glitter, asking at each step. hasPassed proves
  // that it was in reach on the way, since otherwise the glitter would stay for the wrong reason.
  sea.Click(anne, place + Vec2{3, 0});
  bool hasPassed = false;
  sea.StepFor(4, [&] {
    Demand(anne);
    hasPassed |= glitter.IsWithinReach(sea.ServerShip(anne).GetObject().Position());
  });
  EXPECT_TRUE(hasPassed);
  EXPECT_TRUE(glitter.isActive);

  auto& map = *sea.ServerShip(anne).Get<MapZoneManager>();
  map.ServerTeleportToMap("1-2", 0, 0);
  // The ship goes back to the glitter's coordinates, so the map is what is left to refuse it.
  Place(anne, place);
  EXPECT_FALSE(glitter.TryPickupForConnection(*sea.ServerShip(anne).Owner())) << "another map";
  map.ServerTeleportToMap("1-1", 5, 12);
  Place(anne, place + Vec2{0.5f, 0});
  EXPECT_TRUE(isTakenWithin(0.1));
}

TEST_F(GlitterTest, ComesToWhoNeverAsksAndReturnsElsewhere) {
  for (World* player : {&anne, &ben}) Place(*player, place);
  sea.StepFor(1.5);
  EXPECT_FALSE(glitter.isActive);
  // The pickup happened at some point in the 1.5 seconds before, so the times below count from
  // slightly after it.
  const double taken = sea.time;
  sea.StepFor(2.5);
  EXPECT_FALSE(glitter.isActive);
  // The plus makes the lambda return a plain number instead of the field's own type.
  EXPECT_TRUE(sea.Until([&] { return +glitter.isActive; }));
  EXPECT_LT(sea.time - taken, 7);
  EXPECT_NE(glitter.GetObject().Position().XY(), place);
}

TEST(Glitter, LooksTheSameToEverybody) {
  Sea sea;
  World* players[] = {&sea.Join({.headless = false}), &sea.Join({.headless = false})};
  std::set<std::string> pictures;
  for (int i = 0; i < 8; ++i) {
    const uint32_t id = SpawnGlitter(sea.server, {i - 4.f, 2.25f}).NetId();
    sea.StepFor(0.2);
    std::string seen[2];
    for (int k = 0; k < 2; ++k) {
      WorldScope scope(*players[k]);
      seen[k] = FindSpawned(id)->GetObject().GetBelow<SpriteRenderer>(true)->GetSprite()->path;
    }
    EXPECT_EQ(seen[0], seen[1]);
    pictures.insert(seen[0]);
  }
  // Without this, one picture for all glitter would pass as well.
  EXPECT_GT(pictures.size(), 1u);
}

class GlitterServer : public GameServerTest {};

TEST_F(GlitterServer, GivesOneOfFiveRewards) {
  LogIn("anne");
  ShipRouteMove& ship = *ServerShip("anne");
  auto& glitter = SpawnGlitter(*server, ship.GetObject().Position().XY());
  const auto& purse = *ship.Get<PlayerCurrency>();
  const auto& bag = *ship.Get<PlayerInventory>();
  // The order of the five values must match that of bounds below. Both components are held by
  // reference, so each call reads the current state.
  const auto possessions = [&] {
    return std::array<int, 5>{purse.gold, purse.pearls, purse.exp, bag.GetAmmoCount("speed_stone"),
                              bag.GetHarpoonCount("harpoon_steel")};
  };
  const std::array<std::pair<int, int>, 5> bounds{
      {{800, 1000}, {49, 55}, {100, 200}, {1, 3}, {1, 2}}};
  std::array<int, 5> times{};
  for (int i = 0; i < 200; ++i) {
    const auto before = possessions();
    // A pickup switches the glitter off, so it is switched on again for each round instead of
    // waiting for its return.
    glitter.isActive = true;
    ASSERT_TRUE(glitter.TryPickupForConnection(*ship.Owner()));
    const auto now = possessions();
    int changed = 0;
    for (size_t kind = 0; kind < 5; ++kind) {
      const int gain = now[kind] - before[kind];
      if (!gain) continue;
      ++changed;
      ++times[kind];
      EXPECT_GE(gain, bounds[kind].first);
      EXPECT_LE(gain, bounds[kind].second);
    }
    EXPECT_EQ(changed, 1);
  }
  // An even split of 200 rounds would give 40 each, so 15 leaves room for chance.
  for (int count : times) EXPECT_GT(count, 15);
  const auto all = possessions();
  // The stored values may lag behind those in memory, so this waits for them to agree.
  WaitUntil([&] {
    return Stored<int>("gold", "anne") == all[0] && Stored<int>("pearls", "anne") == all[1];
  });
}

}  // namespace
