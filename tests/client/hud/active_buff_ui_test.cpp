/*
 * Checks the wording of remaining times and the panel of running buffs, with a server and a client
 * run by Harbour. Goods change in the server's world, then time is stepped until the client has
 * followed. Times() turns the panel into one string, so that order and wording are compared
 * together.
 */
#include "client/hud/active_buff_ui.h"

#include "client/harbour.h"
#include "client/hud/time_left.h"
#include "combat/seers_vision_ability.h"
#include "combat/speed_boost_ability.h"
#include "engine/clock.h"
#include "engine/ui/graphic.h"
#include "player/player_inventory.h"

// Part seconds count as a whole one, so 59.2 becomes 60 and reads as a minute; less than nothing
// reads as 0s. 3661 s is 61 min 1 s in the short form, but 1h 1m in the long one, which drops the
// seconds.
TEST(TimeLeft, IsRoundedUp) {
  const struct {
    float seconds;
    const char *time, *longTime;
  } cases[] = {
      {-1, "0s", "0s"},         {59, "59s", "59s"},          {59.2f, "1min", "1:00"},
      {61, "1:01", "1:01"},     {125, "2:05", "2:05"},       {3600, "60min", "1h 0m"},
      {3661, "61:01", "1h 1m"}, {90000, "1500min", "1d 1h"},
  };
  for (auto& [seconds, time, longTime] : cases) {
    EXPECT_EQ(FormatTime(seconds), time);
    EXPECT_EQ(FormatLongTime(seconds), longTime);
  }
}

namespace {

class ActiveBuffTest : public testing::Test, protected Harbour {
 protected:
  ActiveBuffTest() {
    EnterWorld();
    Change([](PlayerInventory& bag) {
      bag.AddAmmo("speed_stone", 10);
      bag.AddAmmo("seer_vision", 10);
      bag.AddEquipment("equip_gunpowder", 17);
    });
  }
  void Change(auto&& change) {
    {
      WorldScope scope(server);
      change(*client->Player()->Get<PlayerInventory>());
    }
    StepFor(0.7);
  }
  // What stands below the pictures, from the left; each has its own place.
  std::string Times() {
    // The map sorts by left edge, so the result doesn't depend on the order of the children.
    std::map<float, std::string> byPlace;
    for (Object* icon : Element("ActiveBuffPanel").Children())
      if (icon->IsActive())
        byPlace[icon->Get<RectTransform>()->ScreenBounds().x] =
            icon->FindBelow("Time")->Get<Text>()->GetText();
    std::string times;
    for (auto& [place, time] : byPlace) times += (times.empty() ? "" : ", ") + time;
    return times;
  }
};

}  // namespace

TEST_F(ActiveBuffTest, StandInTheOrderInWhichTheyBegan) {
  EXPECT_EQ(Times(), "");
  Change([](PlayerInventory& bag) { bag.SetEquipmentActive("equip_gunpowder", true); });
  LocalPlayer()->Get<SeersVisionAbility>()->TryActivateVision();
  StepFor(1);
  LocalPlayer()->Get<SpeedBoostAbility>()->TryActivateBoost();
  StepFor(1);
  EXPECT_EQ(Times(), "x17, 2:59, 4s");
  // Change steps 0.7 s, which takes the vision from 2:59 to 2:58 but leaves the boost within the
  // same rounded second.
  Change([](PlayerInventory& bag) { bag.ConsumeEquipment("equip_gunpowder", 17); });
  EXPECT_EQ(Times(), "2:58, 4s");
}

TEST_F(ActiveBuffTest, TheTipOfPremiumCountsWithIt) {
  Change([](PlayerInventory& bag) { bag.ServerGrantPremiumSeconds(90); });
  Object* icon = Element("ActiveBuffPanel").Children().back();
  Input::Get().MoveMouse(icon->FindBelow("Frame")->Get<RectTransform>()->ScreenBounds().Center());
  for (int i = 0; i < 2; ++i) {
    StepFor(0.1);
    const std::string tip = Element("Tooltips").FindBelow("Body")->Get<Text>()->GetText();
    // The "<" begins the mark after the time, so a longer time with the same beginning doesn't
    // match.
    EXPECT_NE(tip.find("Time left: " + Times() + "<"), tip.npos) << tip;
    ShiftUtc(20);
  }
  // Takes back the two shifts of 20 s, so that later tests don't run with a moved clock.
  ShiftUtc(-40);
}
