/*
 * Follows players who log out, stay idle, sink or freeze, on a clock shared by the server and the
 * players' programs. The countdown that a client records shows what the server decided: it falls
 * from 10, and -1 means that the logout was called off. Ships are hit and steered directly on the
 * server, while requests go through the client.
 */
#include "combat/player_health.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

class PresenceTest : public GameServerTest {
 protected:
  static void Hit(ShipRouteMove& ship, int damage) {
    ship.Get<PlayerHealth>()->TakeDamageFromNpc(damage, "Kraken", 80);
  }
};

TEST_F(PresenceTest, LogoutCountsDownUnlessTheShipIsDisturbed) {
  TestPlayer& bob = LogIn("bob");
  const auto askToLeave = [&] {
    StepFor(2);  // asked again too soon, there is no answer
    bob.countdown.clear();
    bob.Send(LogoutRequestMessage{});
    WaitUntil([&] { return !bob.countdown.empty(); });
  };
  const auto isAt = [&](int seconds) { return bob.countdown.back() == seconds; };

  askToLeave();
  WaitUntil([&] { return isAt(3); });
  Hit(*ServerShip("bob"), 10);
  StepFor(0.5);
  // The hit comes at 3, so -1 follows without a 2.
  EXPECT_EQ(bob.countdown, std::vector({10, 9, 8, 7, 6, 5, 4, 3, -1}));

  askToLeave();
  StepFor(2);
  ServerShip("bob")->ServerSetTarget({8, 3});
  StepFor(0.5);
  EXPECT_TRUE(isAt(-1));

  askToLeave();
  EXPECT_EQ(bob.countdown.front(), 10) << "a ship under way sails aside first";
  StepFor(2);
  bob.Send(LogoutCancelMessage{});
  StepFor(0.5);
  EXPECT_TRUE(isAt(-1));

  askToLeave();
  const double start = time;
  WaitUntil([&] { return !bob.IsConnected(); });
  // Undisturbed, the logout ends in a closed connection ten seconds after the first number, and
  // the ship goes with it instead of staying behind.
  EXPECT_NEAR(time - start, 10, 0.5);
  EXPECT_TRUE(isAt(1));
  EXPECT_FALSE(ServerShip("bob"));
}

TEST_F(PresenceTest, IdlePlayersAreSentAway) {
  TestPlayer& idle = LogIn("idle");
  TestPlayer& busy = LogIn("busy");
  double toldAfter = 0;
  const double start = time;
  while (time - start < 105) {
    // Orders during one second in seven are enough to count as busy.
    if (int(time) % 7 == 0) ServerShip("busy")->ServerSetTarget({float(int(time) % 5), 3});
    Step();
    // Keeps the moment of the first countdown. If none came it stays 0, and the lower bound below
    // fails.
    if (!toldAfter && !idle.countdown.empty()) toldAfter = time - start;
  }
  EXPECT_GT(toldAfter, 85);
  EXPECT_LT(toldAfter, 101);
  EXPECT_TRUE(busy.countdown.empty());
}

TEST_F(PresenceTest, SunkPlayerComesBackToSea) {
  TestPlayer& bob = LogIn("bob");
  bob.Send(RespawnRequestMessage{});
  WaitUntil([&] { return bob.WasTold("You are not dead!"); });
  ServerShip("bob")->Get<MapZoneManager>()->ServerTeleportToMap("1-2", 0, 0);
  Hit(*ServerShip("bob"), 1'000'000);
  StepFor(3);
  EXPECT_EQ(bob.sunkBy, "Kraken");
  EXPECT_TRUE(ServerShip("bob")->Get<MapZoneManager>()->IsInDeathZone());

  // Who leaves now is gone at once, and finds everything as it was.
  PullThePlug(bob);
  EXPECT_FALSE(ServerShip("bob"));
  TestPlayer& again = LogIn("bob");
  EXPECT_EQ(again.sunkBy, "Kraken");
  EXPECT_TRUE(again.Ship()->Get<PlayerHealth>()->isDead);
  again.Send(RespawnRequestMessage{});
  WaitUntil([&] { return again.WasTold("Respawn successful!"); });
  StepFor(0.5);
  // The player returns to the map on which the ship sank, even though a logout and a new login
  // came in between.
  EXPECT_EQ(again.Ship()->Get<MapZoneManager>()->currentMapId, "1-2");
  EXPECT_EQ(again.Ship()->Get<PlayerHealth>()->hp, 2000);
  EXPECT_FALSE(again.Ship()->Get<PlayerHealth>()->isDead);
}

TEST_F(PresenceTest, FrozenClientIsPutRight) {
  TestPlayer& bob = LogIn("bob");
  TestPlayer& eve = LogIn("eve");
  ServerShip("eve")->ServerSetTarget({6, -3});  // in sight, wherever bob started
  // Step() would move Bob's program as well, so the clock, the server and Eve are moved by hand
  // for 180 steps, or three seconds. Bob then makes up for them in one step.
  for (int i = 0; i < 180; ++i) {
    time += 1 / 60.0;
    server->Step(1 / 60.0);
    eve.world.Step(1 / 60.0);
  }
  bob.world.Step(3);
  StepFor(0.5);
  // The first ready message came with the login, the second because the server has sent him the
  // state again.
  EXPECT_EQ(bob.readyCount, 2);
  EXPECT_TRUE(bob.IsAt("Catching up..."));
  EXPECT_LT(Distance(bob.Ship("eve")->GetObject().Position().XY(),
                     ServerShip("eve")->GetObject().Position().XY()),
            0.3f);
}
