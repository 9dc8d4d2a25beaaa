#include "combat/speed_boost_ability.h"

#include "combat/elmo_slow_debuff.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

// A ship of the kind that everybody begins with, on its way over the open sea.
class SpeedBoostTest : public testing::Test {
 protected:
  SpeedBoostTest() {
    bag.AddAmmo("speed_stone", 3);
    sea.Click(player, {25, 0.25f});
    sea.StepFor(1);
  }
  void Press(int times = 1) {
    WorldScope scope(player);
    while (times--) sea.OwnShip(player).Get<SpeedBoostAbility>()->TryActivateBoost();
  }
  // Cells a second. Two of them lie side by side on each unit to the east.
  float Speed() {
    const Vec2 start = Sea::PlaceOf(ship);
    sea.StepFor(2);
    return Distance(start, Sea::PlaceOf(ship));
  }

  Sea sea;
  World &player = sea.Join(), &other = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(player);
  PlayerInventory& bag = *ship.Get<PlayerInventory>();
};

}  // namespace

TEST_F(SpeedBoostTest, TheStoneMakesTheShipFasterForAMoment) {
  auto& fire = ship.GetObject().GetOrAdd<ElmoSlowDebuff>();
  EXPECT_NEAR(Speed(), 3.9f, 0.05f);
  Press(2);
  sea.StepFor(0.3);
  EXPECT_EQ(bag.GetAmmoCount("speed_stone"), 2) << "two presses are one order";
  EXPECT_TRUE(sea.ShipSeenBy(other, player)->Get<SpeedBoostAbility>()->isBoostActive);
  EXPECT_NEAR(Speed(), 5.46f, 0.05f);
  fire.ApplySlow();
  sea.StepFor(0.3);  // the ship sails on to the next cell as before
  EXPECT_NEAR(Speed(), 3.82f, 0.05f);
  sea.StepFor(0.5);  // 5.1 seconds since the order
  EXPECT_NEAR(Speed(), 2.73f, 0.05f);

  Press();
  sea.StepFor(1);
  EXPECT_EQ(bag.GetAmmoCount("speed_stone"), 2) << "less than 8 seconds after the first order";
  sea.StepFor(0.5);
  Press();
  sea.StepFor(0.5);
  EXPECT_EQ(bag.GetAmmoCount("speed_stone"), 1);
}

TEST_F(SpeedBoostTest, NobodySeesTheShipJump) {
  Press();
  Vec2 before[2] = {Sea::PlaceOf(sea.OwnShip(player)),
                    Sea::PlaceOf(*sea.ShipSeenBy(other, player))};
  float longest = 0;
  sea.StepFor(6, [&] {
    for (int i = 0; i < 2; ++i) {
      const Vec2 now = Sea::PlaceOf(*sea.ShipSeenBy(i ? other : player, player));
      longest = std::max(longest, Distance(std::exchange(before[i], now), now));
    }
  });
  EXPECT_LT(longest, 1.6f * ship.fieldsPerSecond * 1.4f / 60) << "of the way at full speed";
}
