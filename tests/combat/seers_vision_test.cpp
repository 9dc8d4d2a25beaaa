/*
 * Checks how long the seer's vision lasts, how far it reaches and what it costs. The fixture gives
 * the player two uses and activates one from the client, so each test starts with the vision half
 * a second old. The server's component tells the stock and the time left, the client's what is
 * shown.
 */
#include "combat/seers_vision_ability.h"

#include "engine/clock.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

class SeersVisionTest : public testing::Test {
 protected:
  SeersVisionTest() {
    vision.Get<PlayerInventory>()->AddAmmo("seer_vision", 2);
    sea.StepFor(1);
    WorldScope scope(player);
    Own().TryActivateVision();
    sea.StepFor(0.5);
  }
  const SeersVisionAbility& Own() { return *sea.OwnShip(player).Get<SeersVisionAbility>(); }

  Sea sea;
  World& player = sea.Join({.headless = false});
  SeersVisionAbility& vision = *sea.ServerShip(player).Get<SeersVisionAbility>();
};

}  // namespace

TEST_F(SeersVisionTest, ShowsHitPointsWithinTheRangeOfTheWeapons) {
  EXPECT_EQ(vision.Get<PlayerInventory>()->GetAmmoCount("seer_vision"), 1);
  WorldScope scope(player);
  const Vec3 ship = sea.OwnShip(player).GetObject().Position();
  struct {
    Vec3 offset;
    // The reach is about 5 along x but only 3.5 along y.
    bool isSeen;
  } places[] = {{{4.99f, 0}, true}, {{5.01f, 0}, false}, {{0, -3.49f}, true}, {{0, 3.51f}, false}};
  for (auto& [offset, isSeen] : places)
    EXPECT_EQ(SeersVisionAbility::ShouldShowHpAt(ship + offset), isSeen) << offset.x << offset.y;

  sea.StepFor(1);
  Own().TryActivateVision();  // it is at work already
  // The vision is now 179.5 seconds old, and the next step takes it past its 180. The second
  // activation has neither used up the other vision nor added time.
  sea.StepFor(178);
  sea.StepFor(2);
  EXPECT_FALSE(Own().IsVisionActive());
  EXPECT_FALSE(SeersVisionAbility::ShouldShowHpAt(ship));
  EXPECT_EQ(vision.Get<PlayerInventory>()->GetAmmoCount("seer_vision"), 1);
}

TEST_F(SeersVisionTest, ItsTimeGoesOnWhileThePlayerIsAway) {
  sea.StepFor(79.5);
  // Moves the calendar clock along with the 80 seconds played, so 100 are left when the state is
  // saved.
  ShiftUtc(80);
  PlayerSavePayload saved;
  vision.AddTo(saved);
  auto& next = *sea.ServerShip(sea.Join()).Get<SeersVisionAbility>();
  // The absences add up: 30 seconds leave 70 of the 100, and 80 more exceed the rest, which stops
  // at 0.
  for (auto [away, left] : {std::pair{30, 70}, {80, 0}}) {
    ShiftUtc(away);
    next.Apply(saved);
    EXPECT_NEAR(next.GetTimeRemaining(), left, 5) << away;
  }
  // Takes back 80 + 30 + 80, so that later tests find the clock unshifted.
  ShiftUtc(-190);
}
