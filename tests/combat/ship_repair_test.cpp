/*
 * Plays out the repair of a damaged ship, from the order through the healing steps to its end by
 * success, a hit, a second order or a refusal. Orders go in through the part that sea.Own returns,
 * and the results are read from the one that sea.Part returns. Time passes only when a test steps
 * the sea, so each wait is chosen against the repair interval and the pause of one second between
 * orders.
 */
#include "client/hud/notices.h"
#include "combat/fight.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "player/player_inventory.h"

namespace {

struct ShipRepairTest : testing::Test {
  // Tells the state after the order, not whether the order was accepted. Stop() does the same, so
  // a false from it means that the repair goes on.
  bool Start() {
    sea.Order(client, [&] { sea.Own<ShipRepairSystem>(client).CmdStartRepair(); });
    return repair.isRepairing;
  }
  bool Stop() {
    sea.Order(client, [&] { sea.Own<ShipRepairSystem>(client).CmdStopRepair(); });
    return !repair.isRepairing;
  }

  Fight sea;
  World& client = sea.Join({0, 0});
  PlayerHealth& health = sea.Part<PlayerHealth>(client);
  ShipRepairSystem& repair = sea.Part<ShipRepairSystem>(client);
};

TEST_F(ShipRepairTest, MendsBitByBitUntilTheShipIsWhole) {
  for (const bool isPremium : {false, true}) {
    if (isPremium) sea.Part<PlayerInventory>(client).ServerGrantPremiumSeconds(1000);
    health.hp = 4000;
    ASSERT_TRUE(Start());
    // Without premium 4000 grows to 9000, 14000 and then 15000, where the last step is cut off at
    // the full health: three steps of 3 seconds make 9. With premium it is 9500 and 15000: two
    // steps of 2.7 make 5.4.
    const double start = sea.time, interval = isPremium ? 2.7 : 3;
    const int gain = isPremium ? 5500 : 5000;
    sea.StepFor(interval - 0.1);
    EXPECT_EQ(health.hp, 4000);
    sea.StepFor(0.15);
    EXPECT_EQ(health.hp, 4000 + gain);
    ASSERT_TRUE(sea.Until([&] { return health.hp == 15000; }));
    EXPECT_NEAR(sea.time - start, isPremium ? 5.4 : 9, 0.05);
    sea.Step();
    EXPECT_FALSE(repair.isRepairing);
    EXPECT_NEAR(repair.lastRepairHealTime, sea.server.time, 0.05);
  }
}

TEST_F(ShipRepairTest, EndsWithAHit) {
  health.hp = 4000;
  ASSERT_TRUE(Start());
  sea.StepFor(2);
  health.Heal(10);  // by a friend
  sea.Step();
  EXPECT_TRUE(repair.isRepairing);
  health.TakeDamage(1);
  sea.Step();
  EXPECT_FALSE(repair.isRepairing);
  // Long enough for the step due 3 seconds after the start, which must not come any more. What
  // remains is 4000 + 10 - 1.
  sea.StepFor(4);
  EXPECT_EQ(health.hp, 4009);
}

TEST_F(ShipRepairTest, TellsItsPlayerOfAHit) {
  World& player = sea.Join({0, 1}, {.headless = false});
  auto& ship = sea.Part<PlayerHealth>(player);
  const auto& mending = sea.Part<ShipRepairSystem>(player);
  // The wait after each click outlasts the second in which a further order would be refused.
  const auto press = [&] {
    sea.Order(player, [&] { sea.Own<ShipRepairSystem>(player).OnRepairClicked(); });
    sea.StepFor(1.1);
  };
  ship.hp = 4000;
  sea.StepFor(0.2);
  TakeNotices(player);
  // The first click starts the repair and the second stops it, 2.2 seconds in all and so before
  // the first healing step.
  press(), press();
  EXPECT_FALSE(mending.isRepairing);
  EXPECT_EQ(TakeNotices(player), "") << "his own will";
  press();
  EXPECT_TRUE(mending.isRepairing);
  ship.TakeDamage(1);
  sea.StepFor(0.2);
  EXPECT_EQ(TakeNotices(player), "A hit has stopped the repair.");
  // Only 1000 is lacking, so the first step, 3 seconds after the click, completes the repair. An
  // end of this kind brings no notice either.
  ship.hp = 14000;
  press();
  sea.StepFor(3);
  EXPECT_EQ(ship.hp, 15000);
  EXPECT_EQ(TakeNotices(player), "");
}

TEST_F(ShipRepairTest, TakesOneOrderASecond) {
  // Even this refused order starts the pause, which is why the next one comes too soon although
  // the ship is damaged by then.
  EXPECT_FALSE(Start()) << "a whole ship";
  health.hp = 4000;
  EXPECT_FALSE(Start()) << "too soon";
  sea.StepFor(1);
  EXPECT_TRUE(Start());
  EXPECT_FALSE(Stop());
  sea.StepFor(1);
  EXPECT_TRUE(Stop());
  // With the pause over, only the sinking can be the reason for the last refusal.
  sea.StepFor(1);
  health.TakeDamage(4000);
  EXPECT_FALSE(Start()) << "a sunk ship";
}

}  // namespace
