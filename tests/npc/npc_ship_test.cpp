/*
 * Lets a server and several clients share one simulated sea, and compares the ship on the server
 * with the copy each client has of it. Tests spawn a ship, change its fields before it goes out on
 * the network, then step the sea and look at both sides. They cover sailing under network delay,
 * fading and returning after a sinking, firing back, firing at those who come near, and the lines
 * players read about their rewards.
 */
#include "npc/npc_ship.h"

#include "combat/player_health.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "npc/npc_auto_wander.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"
#include "world/sea_test.h"

namespace {

struct NpcShipTest : testing::Test {
  // One of Coalbrow's Pirates unless `change` makes it something else.
  NpcShip& Spawn(Vec2 place, auto&& change, const char* hull = "NpcSloop") {
    // The change runs after the defaults and before the network spawn, so it can override any of
    // them or remove components before a client learns of the ship.
    Object& object = sea.server.Instantiate(*sea.server.Template(hull), Vec3(place));
    auto& ship = *object.Get<NpcShip>();
    ship.npcName = "Coalbrow's Pirates";
    ship.mapId = "1-1";
    ship.hp = ship.maxHp = 3000;
    ship.npcMinDamage = 15;
    ship.npcMaxDamage = 25;
    change(ship);
    NetServer::Current().Spawn(object);
    return ship;
  }
  NpcShip& Spawn(Vec2 place) {
    return Spawn(place, [](NpcShip&) {});
  }
  static void StayThere(NpcShip& ship) {
    ship.GetWorld().Destroy(ship.Get<NpcAutoWander_UseShipRouteMove>());
  }
  static Vec2 PlaceOf(const Component& thing) { return thing.GetObject().Position().XY(); }
  // Looks the ship up by its network id in the client's world; the result is null if the client
  // doesn't have it.
  NpcShip* SeenBy(World& client, const NpcShip& ship) {
    WorldScope scope(client);
    NetIdentity* identity = FindSpawned(ship.NetId());
    return identity ? identity->Get<NpcShip>() : nullptr;
  }
  World& Join(WorldSetup setup = {}) {
    World& client = sea.Join(setup);
    // The name is the same for everyone, so the growing client count serves as an id to tell the
    // players apart.
    sea.ServerShip(client).SetPlayerInfo("Anne", int(sea.clients.size()));
    return client;
  }
  Connection& ConnectionOf(World& client) { return *sea.ServerShip(client).Owner(); }
  // Puts a player's ship somewhere.
  void Place(World& client, Vec2 place) {
    sea.ServerShip(client).ForceTeleportSnap(Vec3(place), 0);
  }

  Sea sea;
};

TEST_F(NpcShipTest, EverybodySeesItSailWhereItIs) {
  sea.network.delay = 0.05;
  World &first = Join(), &second = Join();
  NpcShip& ship = Spawn({-5, 0.25f}, StayThere);
  auto& mover = *ship.Get<NpcRouteMove>();
  sea.StepFor(0.2);
  const Grid& grid = *sea.server.FindFirst<Grid>();
  const Vec2 target = grid.Center(grid.At(PlaceOf(ship)) + Cell{10, -10});
  mover.ServerSetTarget(target);
  const double start = sea.time;
  std::vector<World*> clients{&first, &second};
  double arrival = 0;
  sea.StepFor(5, [&] {
    // The third client joins in the middle of a journey of about 3.6 seconds. It must have the
    // ship at once and in the right place, because the loop below looks at it in the same step.
    // The size check lets this happen once.
    if (clients.size() == 2 && sea.time > start + 1.5) clients.push_back(&Join());
    for (World* client : clients)
      EXPECT_LT(Distance(PlaceOf(*SeenBy(*client, ship)), PlaceOf(ship)), 0.5) << sea.time - start;
    // Zero means not yet arrived, so the first step on the target is the one recorded.
    if (!arrival && PlaceOf(ship) == target) arrival = sea.time - start;
  });
  EXPECT_NEAR(arrival, 20 / 5.5, 0.03);
  for (World* client : clients) EXPECT_EQ(PlaceOf(*SeenBy(*client, ship)), target);
}

TEST_F(NpcShipTest, TurnsAndStopsSmoothly) {
  sea.network.delay = 0.05;
  World& client = Join();
  NpcShip& ship = Spawn({3, 2}, StayThere);
  sea.StepFor(1);
  const NpcShip& seen = *SeenBy(client, ship);
  Random& random = sea.server.random;
  Vec2 before = PlaceOf(seen);
  for (int i = 0; i < 100; ++i) {
    // A hit interrupts the voyage and the next target resumes it. The 33 hits of 1 in this loop
    // can't sink a ship of 3000 hit points.
    if (i % 3 == 2)
      ship.TakeDamage(1, ConnectionOf(client), false, false);
    else
      ship.Get<NpcRouteMove>()->ServerSetTarget({random.Float(-6, 6), random.Float(-5, 5)});
    sea.StepFor(random.Float(0.3f, 3), [&] {
      const Vec2 place = PlaceOf(seen);
      // The exchange hands over the previous place while storing the new one, so this measures the
      // jump the player sees in one step.
      EXPECT_LT(Distance(std::exchange(before, place), place), 0.12) << sea.time;
      EXPECT_LT(Distance(place, PlaceOf(ship)), 0.5) << sea.time;
    });
  }
}

TEST_F(NpcShipTest, SinksBeforeEverybodysEyes) {
  World& client = Join({.headless = false});
  NpcShip& ship = Spawn({-3, 2}, StayThere);
  sea.StepFor(3);
  const NpcShip* seen = SeenBy(client, ship);
  // A disabled sprite counts as 0, whatever its tint still says. Both lambdas hold the pointer by
  // reference, so they follow it when it is set to another client's copy further down.
  const auto opacity = [&] {
    const auto& body = *seen->GetObject().GetBelow<SpriteRenderer>(true);
    return body.IsEnabled() ? body.Tint().a : 0;
  };
  const auto isClickable = [&] { return seen->Get<Collider>()->IsEnabled(); };
  EXPECT_EQ(opacity(), 1);
  EXPECT_TRUE(isClickable());

  ship.TakeDamage(5000, ConnectionOf(client), false, false);
  // Clicks stop before the picture changes. The ship is still opaque at 0.55 seconds, half faded
  // at 1.35 and gone at 2.15.
  sea.StepFor(0.55);
  EXPECT_EQ(opacity(), 1) << "the balls are still in the air";
  EXPECT_FALSE(isClickable());
  sea.StepFor(0.8);
  EXPECT_NEAR(opacity(), 0.5, 0.05);
  sea.StepFor(0.8);
  EXPECT_EQ(opacity(), 0);

  // Who joins after the sinking gets no fade to watch and must find the wreck hidden from the
  // start.
  World& late = Join({.headless = false});
  sea.StepFor(1);
  seen = SeenBy(late, ship);
  EXPECT_EQ(opacity(), 0);
  EXPECT_FALSE(isClickable());
  sea.StepFor(30);
  for (World* world : {&client, &late}) {
    seen = SeenBy(*world, ship);
    EXPECT_EQ(opacity(), 1);
    EXPECT_TRUE(isClickable());
  }
}

TEST_F(NpcShipTest, FightsBackWhoHitIt) {
  World &attacker = Join(), &bystander = Join();
  sea.StepFor(3);
  NpcShip& ship = Spawn({-6, -8});
  EXPECT_TRUE(sea.Until([&] { return ship.Get<NpcRouteMove>()->IsMovingForVisual(); }));
  Place(attacker, PlaceOf(ship) + Vec2{5, 0});
  // The bystander is nearer than the attacker, so a ship that chose its target by distance would
  // fire at the wrong one.
  Place(bystander, PlaceOf(ship) + Vec2{3, 0});
  auto& health = *sea.ServerShip(attacker).Get<PlayerHealth>();
  const int unhurt = health.hp;

  ship.TakeDamage(10, ConnectionOf(attacker), false, false);
  const double hit = sea.time;
  // Taken right after the hit: the ship must stop at once, and the first step away from here marks
  // the end of its fight.
  const Vec2 place = PlaceOf(ship);
  std::vector<double> volleys;
  double sailsOn = 0;
  int before = unhurt;
  sea.StepFor(12, [&] {
    // A drop in hit points within one step is taken as one volley, whose damage must lie within
    // the 15 to 25 set at the spawn.
    if (health.hp < before) {
      volleys.push_back(sea.time - hit);
      EXPECT_GE(before - health.hp, 15);
      EXPECT_LE(before - health.hp, 25);
      before = health.hp;
    }
    if (!sailsOn && PlaceOf(ship) != place) sailsOn = sea.time - hit;
  });
  ASSERT_EQ(volleys.size(), 4u);
  for (size_t i = 1; i < 4; ++i) EXPECT_GE(volleys[i] - volleys[i - 1], 2);
  EXPECT_GE(sailsOn, 9);
  EXPECT_LE(sailsOn, 10.3);
  const auto& other = *sea.ServerShip(bystander).Get<PlayerHealth>();
  EXPECT_EQ(other.hp, other.maxHp);
}

TEST_F(NpcShipTest, AggressorsFireAtWhoComesNear) {
  World& player = Join();
  NpcShip& ship = Spawn({-5, -8}, [](NpcShip& one) {
    StayThere(one);
    one.autoAggroOnProximity = true;
  });
  const auto& health = *sea.ServerShip(player).Get<PlayerHealth>();
  const auto isHitWithin = [&](double seconds) {
    const int before = health.hp;
    sea.StepFor(seconds);
    return health.hp < before;
  };
  const Vec2 here = PlaceOf(ship);
  // The range is wider than it is high: sideways 5.9 is inside and 6.5 outside, upwards 4.1 is
  // inside and 4.5 outside. Places inside and outside alternate, so the ship must also stop firing
  // when the player leaves. The player never attacks here.
  for (const auto& [place, isInRange] : {std::pair{Vec2{6.5f, 0}, false},
                                         {{5.9f, 0}, true},
                                         {{0, 4.5f}, false},
                                         {{0, 4.1f}, true},
                                         {{9, 0}, false}}) {
    Place(player, here + place);
    EXPECT_EQ(isHitWithin(0.6), isInRange) << place.x << ", " << place.y;
    EXPECT_EQ(isHitWithin(4), isInRange);
  }
}

TEST_F(NpcShipTest, EverybodyReadsWhatItBringsHim) {
  World &helper = Join({.headless = false}), &victor = Join({.headless = false});
  NpcShip& ship = Spawn({-3, 2}, [](NpcShip& one) {
    one.goldReward = 400;
    one.pearlsReward = 10;
    one.expReward = 150;
  });
  sea.StepFor(0.5);
  // The helper did 1800 of 3000, which is 240 of 400 gold and 6 of 10 pearls. The victor's 1200
  // bring 160 gold, 4 pearls and 60 of 150 experience.
  ship.TakeDamage(1800, ConnectionOf(helper), false, false);
  ship.TakeDamage(1200, ConnectionOf(victor), false, false);
  sea.StepFor(0.2);
  const auto reads = [](World& client, std::string_view line) {
    bool isShown = false;
    client.ForEach<Text>([&](const Text& text) { isShown |= text.GetText() == line; });
    return isShown;
  };
  EXPECT_TRUE(reads(helper, Concat("You have contributed, and receive ", AsWritten("240"), " gold ",
                                   AsWritten("6"), " pearls")));
  EXPECT_TRUE(reads(victor, Concat("You receive ", AsWritten("60"), " experience points")));
  EXPECT_TRUE(
      reads(victor, Concat("You have sunk ", AsWritten("Coalbrow's Pirates"), ", and receive ",
                           AsWritten("160"), " gold ", AsWritten("4"), " pearls")));
}

TEST_F(NpcShipTest, SunkTowersWaitForTheirIsland) {
  World& player = Join();
  NpcShip& tower = Spawn(
      {-5, -8}, [](NpcShip&) {}, "GuildTower");
  const Vec2 place = PlaceOf(tower);
  tower.TakeDamage(5'000, ConnectionOf(player), false, false);
  EXPECT_TRUE(tower.isDead);
  // An ordinary ship would be back after about 30 seconds; a tower stays sunk until it is told to
  // return.
  sea.StepFor(100);
  EXPECT_TRUE(tower.isDead);
  tower.ServerRespawnGuildTower();
  EXPECT_FALSE(tower.isDead);
  EXPECT_EQ(tower.hp, tower.maxHp);
  sea.StepFor(1);
  EXPECT_EQ(PlaceOf(*SeenBy(player, tower)), place);
}

TEST_F(NpcShipTest, ReturnsWholeToItsFirstPlace) {
  World& player = Join();
  NpcShip& ship = Spawn({-6, -8});
  const Vec2 home = PlaceOf(ship);
  sea.StepFor(5);
  EXPECT_NE(PlaceOf(ship), home);
  ship.TakeDamage(5000, ConnectionOf(player), false, false);
  EXPECT_TRUE(ship.isDead);
  const Vec2 wreck = PlaceOf(ship);
  // The two waits enclose the return between 29.8 and 30.2 seconds. Until then the wreck stays
  // where it sank, away from home.
  sea.StepFor(29.8);
  EXPECT_EQ(PlaceOf(ship), wreck);
  sea.StepFor(0.4);
  EXPECT_EQ(PlaceOf(ship), home);
  EXPECT_EQ(ship.hp, 3000);
  EXPECT_EQ(PlaceOf(*SeenBy(player, ship)), home);
}

}  // namespace
