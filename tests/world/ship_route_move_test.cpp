/*
 * Drives a simulated server and its clients through sea voyages on lines with chosen delay, loss
 * and jitter, and compares where a ship lies on the server, on its owner's screen and on other
 * screens. A click on the owner's client becomes an order, the server sails the ship, and the
 * clients have to show the same voyage without visible leaps. Sea advances this in steps, and many
 * tests hand StepFor or Until a callback that samples positions between them. Calls on a client's
 * side run inside a WorldScope, which selects the world that NetClient::Current() answers for. The
 * route and message tests near the end work on plain values without a sea.
 */
#include "world/ship_route_move.h"

#include "combat/player_health.h"
#include "protocol/ship_route_update_message.h"
#include "world/edge_spawn_safety.h"
#include "world/sail_control.h"
#include "world/sea_test.h"

namespace {

// The delay is in the unit of sea.time, because the voyage test subtracts one from the other.
struct Line {
  double delay, loss;
};
struct SailingTest : testing::TestWithParam<Line> {
  // The line is set before a test body runs, so the joining of clients already goes over it.
  SailingTest() {
    sea.network.delay = GetParam().delay;
    sea.network.loss = GetParam().loss;
  }
  Sea sea;
};
// The test name depends on the delay alone. Names within a suite must be unique, so a further line
// with a delay needs a name of its own here.
INSTANTIATE_TEST_SUITE_P(Lines, SailingTest, testing::Values(Line{0, 0}, Line{0.08, 0.03}),
                         [](auto& info) { return info.param.delay ? "Bad" : "Perfect"; });

TEST_P(SailingTest, EveryScreenShowsTheSameVoyage) {
  World &own = sea.Join(), &other = sea.Join();
  sea.StepFor(2);
  ShipRouteMove& ship = sea.ServerShip(own);
  ship.speedMultiplier = 1;
  const CellGrid grid;
  // Twelve cells one way and eight the other make 20 steps, which is the 20 in the expected time
  // at the end.
  const Vec2 target = grid.Center(grid.At(Sea::PlaceOf(ship)) + Cell{12, -8});
  const double start = sea.time;
  sea.Click(own, target);

  // Slot 0 is the server's ship and the yardstick for the others. The last slot stays null until
  // the late client joins, and the loop over the ships stops at it.
  ShipRouteMove* shown[] = {&ship, &sea.OwnShip(own), sea.ShipSeenBy(other, own), nullptr};
  Vec2 before[4];
  double arrival[4] = {};
  for (int i = 0; i < 3; ++i) before[i] = Sea::PlaceOf(*shown[i]);
  sea.StepFor(6, [&] {
    // Two seconds in, the ship is still under way, since the voyage takes about 4.5. The late
    // client must therefore pick up a route already partly sailed.
    if (!shown[3] && sea.time > start + 2) {
      shown[3] = sea.ShipSeenBy(sea.Join(), own);  // somebody comes late
      ASSERT_TRUE(shown[3]);
      EXPECT_LT(Distance(Sea::PlaceOf(*shown[3]), Sea::PlaceOf(ship)), 0.5);
      // The newcomer has no earlier place, and without this its first step would be measured from
      // an unset one and look like a leap.
      for (int i = 0; i < 4; ++i) before[i] = Sea::PlaceOf(*shown[i]);
    }
    for (int i = 0; i < 4 && shown[i]; ++i) {
      const Vec2 place = Sea::PlaceOf(*shown[i]);
      // Screens may differ by 0.3 while the order spreads, but from the fourth second, shortly
      // before arrival, they have to agree almost exactly.
      EXPECT_LT(Distance(place, Sea::PlaceOf(ship)), sea.time < start + 4 ? 0.3 : 0.02)
          << i << " at " << sea.time - start;
      EXPECT_LT(Distance(place, before[i]), 0.2) << i << " at " << sea.time - start;
      before[i] = place;
      // Zero means not yet arrived, so a ship that never lands exactly on the target fails the
      // check below. One delay is taken off for the order's way to the server; the clients get no
      // allowance for the way back.
      if (!arrival[i] && place == target) arrival[i] = sea.time - start - GetParam().delay;
    }
  });
  // At multiplier 1 this is 20 / 4.4595, about 4.48 seconds.
  for (double time : arrival) EXPECT_NEAR(time, 20 / (4.4595 * ship.speedMultiplier), 0.15);
}

TEST_P(SailingTest, WildClicksSeldomPutTheShipRight) {
  World& own = sea.Join();
  sea.StepFor(2);
  Vec2 before = Sea::PlaceOf(sea.OwnShip(own));
  int leaps = 0;
  auto watch = [&] {
    const Vec2 place = Sea::PlaceOf(sea.OwnShip(own));
    // The comparison adds 1 for each step longer than 0.2. The count runs on from the quiet voyage
    // into the wild clicks.
    leaps += Distance(place, before) > 0.2;
    before = place;
  };
  sea.Click(own, {25, 25});
  sea.StepFor(15, watch);
  EXPECT_EQ(leaps, 0);
  for (int i = 0; i < 86; ++i) {
    // Braces evaluate their values from left to right, so x is drawn before y and a given seed
    // yields the same clicks everywhere.
    sea.Click(own, {sea.server.random.Float(-28, 28), sea.server.random.Float(-28, 28)});
    sea.StepFor(0.7, watch);
  }
  EXPECT_LE(leaps, 3);
}

TEST_P(SailingTest, ManyRequestsForTheRouteCostTheOthersNothing) {
  World &own = sea.Join(), &other = sea.Join();
  const auto received = [](World& client) {
    WorldScope scope(client);
    return NetClient::Current().BytesReceived();
  };
  const auto receivedMeanwhile = [&](int requests) {
    // Both counters are read before and after the same three seconds, so the differences cover the
    // same stretch for owner and onlooker.
    const uint64_t before[] = {received(own), received(other)};
    sea.StepFor(3, [&] {
      WorldScope scope(own);
      for (int i = 0; i < requests; ++i) sea.OwnShip(own).RequestResyncFromServer();
    });
    return std::pair(received(own) - before[0], received(other) - before[1]);
  };
  sea.StepFor(5);
  // The declarators are evaluated in order, so the quiet stretch is measured before the requests
  // begin. The five seconds before it keep the traffic of joining out of the comparison.
  const auto quiet = receivedMeanwhile(0), loud = receivedMeanwhile(10);
  EXPECT_LT(loud.second, quiet.second * 1.2 + 200);
  EXPECT_GT(loud.first, quiet.first + 500) << "its owner has an answer several times a second";
  // Ten requests per step must not bring ten answers per step. The lower bound above shows that
  // answers do come, this one that they are rationed.
  EXPECT_LT(loud.first, quiet.first + 10'000);
}

TEST_P(SailingTest, ShipsTurnAndStopSmoothly) {
  World &own = sea.Join(), &other = sea.Join();
  sea.StepFor(2);
  const ShipRouteMove* shown[] = {&sea.OwnShip(own), sea.ShipSeenBy(other, own)};
  Vec2 before[] = {Sea::PlaceOf(*shown[0]), Sea::PlaceOf(*shown[1])};
  Random& random = sea.server.random;
  for (int i = 0; i < 100; ++i) {
    const Vec2 here = Sea::PlaceOf(*shown[0]);
    // Every third click, at i = 2, 5, 8 and so on, lands on the ship's own place and so orders it
    // to stop.
    const bool stops = i % 3 == 2;
    sea.Click(own, stops ? here : here + Vec2{random.Float(-4, 4), random.Float(-3, 3)});
    sea.StepFor(random.Float(0.3f, 2), [&] {
      for (int k = 0; k < 2; ++k) {
        const Vec2 place = Sea::PlaceOf(*shown[k]);
        // The exchange hands back the last place and stores the new one, so each step is measured
        // against the one before.
        EXPECT_LT(Distance(std::exchange(before[k], place), place), 0.1) << k << " at " << sea.time;
      }
    });
  }
}

TEST_P(SailingTest, FrozenClientIsPutRight) {
  World& own = sea.Join();
  sea.Click(own, {25, 25});
  sea.StepFor(3);
  sea.Freeze(own, 2);
  sea.StepFor(1);
  EXPECT_LT(Distance(Sea::PlaceOf(sea.OwnShip(own)), Sea::PlaceOf(sea.ServerShip(own))), 0.15);

  int routes = 0;
  {
    WorldScope scope(own);
    NetClient::Current().Handle<ShipRouteUpdateMessage>([&](auto&) { ++routes; });
  }
  sea.StepFor(2);
  // A ship on a long voyage still gets a route about once a second, so up to three in two seconds
  // are ordinary. More would mean that the correction keeps repeating.
  EXPECT_LE(routes, 3) << "it was put right again";
}

TEST(Sailing, LostPacketsDoNotHoldUpTheHelm) {
  Sea sea;
  sea.network.delay = 0.15;
  sea.network.loss = 0.1;
  World& own = sea.Join();
  sea.StepFor(3);
  int answered = 0;
  for (int i = 0; i < 50; ++i) {
    const float side = i % 2 ? -1 : 1;
    sea.Click(own, {side * 12, 0.25f});
    sea.StepFor(0.45);
    // The product is positive when the ship heads for the side just clicked; a ship without
    // sideways motion does not count. An order and its answer need 0.3 seconds here, which leaves
    // 0.15 to spare.
    answered += sea.OwnShip(own).MoveDirForVisual().x * side > 0;
    sea.StepFor(0.4);
  }
  // Five of the fifty turns may come late, as an order or its answer can be lost.
  EXPECT_GE(answered, 45);
}

TEST(Sailing, NewCourseAtTheLastMomentLeadsOn) {
  Sea sea;
  sea.network.delay = 0.45;
  World &own = sea.Join(), &other = sea.Join();
  sea.StepFor(2);
  sea.Click(own, {3, 0.25f});
  // The second order leaves while the first voyage is still running, and at this delay the new
  // route is back no sooner than 0.9 seconds later. The screens must carry on to x = 8 without
  // stepping back in between.
  EXPECT_TRUE(sea.Until([&] { return Sea::PlaceOf(sea.ServerShip(own)).x > 1.3f; }));
  sea.Click(own, {8, 0.25f});
  const ShipRouteMove* shown[] = {&sea.OwnShip(own), sea.ShipSeenBy(other, own)};
  float before[] = {0, 0};
  sea.StepFor(4, [&] {
    for (int i = 0; i < 2; ++i) {
      const float x = Sea::PlaceOf(*shown[i]).x;
      EXPECT_GE(x, std::exchange(before[i], x)) << i << " at " << sea.time;
    }
  });
  EXPECT_EQ(before[0], 8);
}

TEST(Sailing, ArrivedShipsStay) {
  Sea sea;
  sea.network.delay = 0.15;
  sea.network.loss = 0.1;
  World &own = sea.Join(), &other = sea.Join();
  sea.StepFor(3);
  const ShipRouteMove* shown[] = {&sea.OwnShip(own), sea.ShipSeenBy(other, own)};
  for (int i = 0; i < 20; ++i) {
    const Vec2 target{i % 2 ? 0.f : 3.f, 0.25f};
    sea.Click(own, target);
    bool hasArrived[] = {false, false}, hasLeft[] = {false, false};
    sea.StepFor(5, [&] {
      for (int k = 0; k < 2; ++k) {
        const float way = Distance(Sea::PlaceOf(*shown[k]), target);
        hasArrived[k] |= way < 0.01;
        // Both flags latch. A ship has left once it is more than 0.1 away after having come within
        // 0.01, so small settling between the two limits is tolerated.
        hasLeft[k] |= hasArrived[k] && way > 0.1;
      }
    });
    for (int k = 0; k < 2; ++k) EXPECT_TRUE(hasArrived[k] && !hasLeft[k]) << k << ", voyage " << i;
  }
}

TEST(Sailing, ShipsSentOnSoonAfterTheirArrivalDoNotLeap) {
  Sea sea;
  sea.network.delay = 0.15;
  sea.network.loss = 0.1;
  World& own = sea.Join();
  sea.StepFor(3);
  const ShipRouteMove& shown = sea.OwnShip(own);
  Vec2 before = Sea::PlaceOf(shown);
  float leap = 0;
  const auto look = [&] {
    const Vec2 now = Sea::PlaceOf(shown);
    leap = std::max(leap, Distance(now, std::exchange(before, now)));
  };
  for (int i = 0; i < 200; ++i) {
    const Vec2 target{i % 2 ? 0.f : 4.f, 0.25f};
    sea.Click(own, target);
    // The comma runs look() first, which updates before, so the distance is taken from the current
    // place and no step goes unmeasured.
    EXPECT_TRUE(sea.Until([&] { return look(), Distance(before, target) < 0.01f; })) << i;
    // The pause runs through 0.3 to 0.7 seconds, for example 0.5 at i = 7, so that new orders fall
    // at different moments after the arrival.
    sea.StepFor(0.3 + i % 5 * 0.1, look);
  }
  EXPECT_LT(leap, 0.25f);
}

TEST(Sailing, StoppedShipsStay) {
  Sea sea;
  sea.network.delay = 0.15;
  sea.network.jitter = 0.1;  // a route may arrive after the stop
  World& own = sea.Join();
  sea.StepFor(3);
  ShipRouteMove& ship = sea.ServerShip(own);
  for (int i = 0; i < 30; ++i) {
    sea.Click(own, {i % 2 ? -9.f : 9.f, 0.25f});
    // The stop must meet a ship already sailing; given at once, it would come before the order had
    // reached the server. The unary plus turns the synced field into a plain value for the return.
    EXPECT_TRUE(sea.Until([&] { return +ship.netMoving; }));
    ship.StopMove_Server("");
    sea.StepFor(1);
    EXPECT_LT(Distance(Sea::PlaceOf(sea.OwnShip(own)), Sea::PlaceOf(ship)), 0.1) << i;
  }
}

TEST(Sailing, RoutesTravelAndPositionsDoNot) {
  Sea sea;
  World &own = sea.Join(), &witness = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  std::vector<size_t> lengths;
  {
    WorldScope scope(witness);
    NetClient::Current().Handle<ShipRouteUpdateMessage>([&](ShipRouteUpdateMessage& message) {
      if (message.netId == ship.NetId()) lengths.push_back(message.route.Cells().size());
    });
  }
  sea.Click(own, {-25, -25});
  sea.Until([&] { return !lengths.empty(); });
  // The first route holds the whole way, while the later ones, checked at the end, carry at most
  // 64 cells.
  EXPECT_GT(lengths.at(0), 90u);
  int positions = 0;
  Vec3 told = ship.syncPos;
  // Counts the steps at which syncPos changed. At most 20 in ten seconds shows that the voyage is
  // told through routes.
  sea.StepFor(10, [&] { positions += std::exchange(told, ship.syncPos.Get()) != told; });
  EXPECT_LE(positions, 20);
  EXPECT_GT(lengths.size(), 8u);
  EXPECT_LT(lengths.size(), 15u);
  EXPECT_LE(*std::max_element(lengths.begin() + 1, lengths.end()), 64u);
}

TEST(Sailing, OrdersAreLimitedAndOldOnesDoNotCount) {
  Sea sea;
  World& own = sea.Join();
  sea.StepFor(2);
  ShipRouteMove& ship = sea.ServerShip(own);
  ship.speedMultiplier = 1;
  // Six orders go out without a step between them. The ship ends at x = 5, so the fifth is the
  // last that counts and the sixth is dropped.
  for (float x : {1, 2, 3, 4, 5, -6}) sea.Click(own, {x, 5.25f});
  sea.StepFor(6);
  EXPECT_EQ(Sea::PlaceOf(ship), Vec2(5, 5.25f));

  sea.Click(own, {200, 0.25f});  // beyond the sea: as far as it goes
  sea.StepFor(14);
  EXPECT_NEAR(Sea::PlaceOf(ship).x, 29.5, 0.51);
  EXPECT_FALSE(ship.IsMovingForVisual());

  sea.Click(own, {0, 0.25f});
  // The order above was given before the teleport, so it must not pull the ship away from its new
  // place.
  ship.ForceTeleportSnap({5, 5.25f}, 0.5f);
  sea.StepFor(1);
  EXPECT_EQ(Sea::PlaceOf(ship), Vec2(5, 5.25f));
  ship.Get<PlayerHealth>()->isDead = true;
  sea.StepFor(0.2);
  sea.Click(own, {0, 0.25f});
  sea.StepFor(1);
  EXPECT_EQ(Sea::PlaceOf(ship), Vec2(5, 5.25f));
}

TEST(Sailing, TeleportedShipLiesStill) {
  Sea sea;
  World &own = sea.Join(), &other = sea.Join();
  sea.Click(own, {0, -9.75f});
  sea.StepFor(2);
  sea.ServerShip(own).ForceTeleportSnap({-12, 0.25f}, 0.25f);
  {
    WorldScope scope(own);
    sea.OwnShip(own).ForceTeleportSnap({-12, 0.25f}, 0.25f);
  }
  sea.StepFor(3);
  EXPECT_EQ(Sea::PlaceOf(sea.ServerShip(own)), Vec2(-12, 0.25f));
  EXPECT_EQ(Sea::PlaceOf(sea.OwnShip(own)), Vec2(-12, 0.25f));
  // The owner's resting ship is shifted by 0.1 on its own screen alone. So small a difference has
  // to be left as it is.
  sea.OwnShip(own).GetObject().SetPosition({-12.1f, 0.25f});
  sea.StepFor(1);
  EXPECT_EQ(Sea::PlaceOf(sea.OwnShip(own)), Vec2(-12.1f, 0.25f))
      << "the server still puts it right";
  EXPECT_EQ(Sea::PlaceOf(*sea.ShipSeenBy(other, own)), Vec2(-12, 0.25f));

  sea.ServerShip(own).ForceTeleportSnap({-11, 0.25f}, 0);  // a small way, while it rests
  sea.StepFor(0.5);
  EXPECT_EQ(Sea::PlaceOf(*sea.ShipSeenBy(other, own)), Vec2(-11, 0.25f));
}

TEST(Sailing, ShipsKeepOffTheLand) {
  Sea sea;
  World& own = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  Random& random = sea.server.random;
  int moving = 0;
  for (int voyage = 0; voyage < 400; ++voyage) {
    ship.ServerSetTarget({random.Float(-29, 29), random.Float(-29, 29)});
    const float until = voyage % 2 ? random.Float(0, 3) : 60;  // some change their course
    // Updates are called directly, without stepping the network, which makes 400 voyages
    // affordable. Odd voyages end after at most three seconds, so the next target is set under
    // way.
    for (float time = 0; time < until && ship.netMoving; time += 0.05f) {
      ship.OnUpdate();
      sea.server.deltaTime = 0.05;
      ++moving;
      ASSERT_FALSE(EdgeSpawnSafety::IsBlocked(Sea::PlaceOf(ship)));
    }
  }
  // Keeps the land check from passing on ships that hardly sailed: 10000 updates are 500 seconds
  // at 0.05 each.
  EXPECT_GT(moving, 10000);
}

TEST(Sailing, ParksAgainstItsHeading) {
  Sea sea;
  World& own = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  // A ship that has not sailed yet has no course to park against, so the move is refused.
  EXPECT_FALSE(ship.ServerTryStartParkingMove(1, 4));
  ship.ServerSetTarget({0, 8.25f});
  sea.StepFor(0.5);
  const Vec2 before = Sea::PlaceOf(ship);
  EXPECT_TRUE(ship.ServerTryStartParkingMove(1, 4));
  sea.StepFor(1);
  EXPECT_LT(Sea::PlaceOf(ship).y, before.y);
  EXPECT_LT(Distance(Sea::PlaceOf(ship), before), 1);
}

TEST(SailingRoute, ContinuesWhereTwoRoutesMeet) {
  using Cells = std::vector<Cell>;
  struct Case {
    const char* what;
    Cell left;
    Cells route, ahead;
  };
  const Cell a{1, 0}, b{2, 0}, c{3, 0}, d{4, 0}, x{2, 1}, y{3, 1};
  for (const Case& test :
       {Case{"from the cell it heads for", b, {x, y}, {b, x, y}},
        Case{"from a later cell", c, {y}, {b, c, y}}, Case{"a repetition", a, {b, c, d}, {b, c, d}},
        Case{"from behind, another way", a, {x, b, c}, {b, c}}, Case{"elsewhere", x, {y}, {}}}) {
    SailingRoute route;
    const SailingPace pace{{}, 1};
    // The ship starts a cell before a. The 1.5 seconds suffice for the step to a but not for the
    // next to b, so it lies between the two with b, c and d ahead.
    route.Begin({}, pace.grid.Center({}), Cells{a, b, c, d}, 1, pace.grid);
    float seconds = 1.5f;
    EXPECT_TRUE(route.SailToNextCell(seconds, pace));
    EXPECT_FALSE(route.SailToNextCell(seconds, pace));
    const Vec2 position = route.Position();
    // A new route is given as the cell it leaves and the cells after it. Where it meets the old
    // one the ship changes over: leaving c for y gives b, c, y, while x, b, c from a drops x
    // because b is already next. Without a common cell Continue refuses, and in either case the
    // ship stays in place.
    EXPECT_EQ(route.Continue(test.left, test.route), !test.ahead.empty()) << test.what;
    EXPECT_EQ(route.Position(), position) << test.what;
    if (test.ahead.empty()) continue;
    EXPECT_EQ(Cells(route.Ahead().begin(), route.Ahead().end()), test.ahead) << test.what;
  }
}

TEST(ShipRouteUpdateMessage, TakesAByteForFourSteps) {
  // Covers all four directions, and each round of five steps ends one cell higher.
  constexpr Cell around[] = {{1, 0}, {0, 1}, {0, 1}, {-1, 0}, {0, -1}};
  // The counts lie around the byte edges: one cell has no step, five have four steps and fill a
  // byte, and six begin another.
  for (size_t count : {0, 1, 2, 5, 6, 200}) {
    std::vector<Cell> cells;
    // The start does not fit into 16 bits, so the first cell has to travel in a wider form than
    // the steps.
    for (Cell cell{-70000, 5}; cells.size() < count; cell = cell + around[cells.size() % 5])
      cells.push_back(cell);
    Writer out;
    out.Write(ShipRouteUpdateMessage{.version = 9, .route = PackedRoute(cells)});
    EXPECT_LE(out.Size(), 40 + count / 4);
    const auto read = Reader(out.Bytes()).Read<ShipRouteUpdateMessage>();
    EXPECT_EQ(read.version, 9);
    EXPECT_TRUE(std::ranges::equal(cells, read.route.Cells())) << count;
  }
  // A bare count with no cells behind it has to raise an error when read, whether it is large or
  // small.
  for (uint32_t count : {201, 2}) {
    Writer out;
    out.Write(count);
    EXPECT_THROW(Reader(out.Bytes()).Read<PackedRoute>(), WireError) << count;
  }
}

TEST(ShipIdentity, EverybodyKnowsWhoSails) {
  Sea sea;
  World &own = sea.Join(), &early = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  ship.SetPlayerInfo("Anne", 57);
  ship.SetEarlyPirateBadgeVisible(true);
  ship.SetPlayerInfo("Anne Bonny", 57);
  ship.SetGuildTag("SEA");
  ship.SetMedalIndex(25);
  ship.SetBpMedalSpriteId(162);
  ship.SetBpMedalSpriteId(161);
  sea.StepFor(0.1);
  // The third client joins after the identity was set, and no step follows, so Join must return
  // with the ship's details already there.
  for (World* world : {&own, &early, &sea.Join()}) {
    const ShipRouteMove& seen = *sea.ShipSeenBy(*world, own);
    EXPECT_EQ(seen.playerName, "Anne Bonny");
    EXPECT_EQ(seen.playerId, 57);
    EXPECT_EQ(seen.guildTag, "SEA");
    // The index 25 set above arrives as 18, so the setter limits what it is given.
    EXPECT_EQ(seen.medalIndex, 18);
    EXPECT_EQ(seen.bpMedalSpriteId, 161);
    EXPECT_TRUE(seen.earlyPirateBadgeVisible);
    EXPECT_FALSE(seen.bpMedalVisible);
  }
  // A new name under the same id kept the badge above; another id clears it.
  ship.SetPlayerInfo("Anne Bonny", 157);
  EXPECT_FALSE(ship.earlyPirateBadgeVisible);
}

TEST(SailControl, HurtShipsLowerTheirSails) {
  Sea sea;
  World& own = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  ship.Get<PlayerHealth>()->maxHp = 100;
  // With 100 as the maximum, 27 still gives full sail and 26 halves it. The last pair shows that a
  // repaired ship regains its speed. Both speeds are exact in binary, so they can be compared for
  // equality.
  for (auto [hp, speed] : {std::pair{27, 0.875f}, {26, 0.4375f}, {100, 0.875f}}) {
    ship.Get<PlayerHealth>()->hp = hp;
    ship.Get<SailControl>()->CheckHealthAndUpdateSails(false);
    EXPECT_EQ(ship.speedMultiplier, speed) << hp;
  }
}

}  // namespace
