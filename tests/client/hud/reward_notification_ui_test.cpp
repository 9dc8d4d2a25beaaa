/*
 * Checks the notice lines: their wording, how they move and fade, and where they stand on screens
 * of several sizes. Notices come either from direct calls or from server messages passed in by
 * Say. Read steps once, joins the lines from the oldest on and destroys them, so each question
 * sees only what is new.
 */
#include "client/hud/reward_notification_ui.h"

#include "../harbour.h"
#include "client/hud/action_bar.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "protocol/notice_messages.h"

namespace {

class Notices : public testing::Test, protected Harbour {
 protected:
  // Returns a copy, so Read can destroy the lines while it goes through them.
  std::vector<Object*> Lines() { return Element("RewardNotifContainer").Children(); }
  // What was posted since the last question, the marks of names left out.
  std::string Read() {
    Step();
    std::string all;
    for (Object* line : Lines()) {
      all += (all.empty() ? "" : " / ") + WithoutMarks(line->Get<Text>()->GetText());
      player.Destroy(line);
    }
    return all;
  }
  template <class M>
  std::string After(const M& message) {
    Say(message);
    return Read();
  }
};

TEST_F(Notices, TellOfRewards) {
  using Ui = RewardNotificationUI;
  // Colours, marks and the title in brackets are dropped from the name.
  Ui::ShowNpcReward(1250, 0, 0, "<color=red><b>[Boss]</b> Saltfang</color>", true);
  EXPECT_EQ(Read(), "You have sunk Saltfang, and receive 1,250 gold");
  Ui::ShowNpcReward(0, 0, 0, "Orcas", false);
  EXPECT_EQ(Read(), "You have contributed");
  Ui::ShowNpcReward(5, 6, 1700, "", true);
  // Lines stand from the oldest on, so the experience was told before the kill. An empty name
  // becomes "NPC".
  EXPECT_EQ(Read(),
            "You receive 1,700 experience points / You have sunk NPC, and receive 5 gold 6 pearls");
  // A title is cut only if a blank and a name follow its bracket: "[] A" becomes "A", while "[A]B"
  // and "[A] " stay whole. A name that is nothing but a mark is kept as well, so the sentence
  // never lacks one.
  for (auto [name, bare] : {std::pair{"[Boss]", "[Boss]"},
                            {"[A]B", "[A]B"},
                            {"[] A", "A"},
                            {"[A] ", "[A] "},
                            {"<b>", "<b>"},
                            {"a>b", "ab"}}) {
    Ui::ShowNpcReward(0, 0, 0, name, true);
    EXPECT_EQ(Read(), Concat("You have sunk ", bare)) << name;
  }
  // A text of blanks counts as none and gets no line; a real one follows the reward on its own
  // line.
  Ui::ShowQuestReward(0, 40, 0, " ");
  EXPECT_EQ(Read(), "Quest Complete! You receive 40 pearls");
  Ui::ShowQuestReward(0, 0, 10, "Well done.");
  EXPECT_EQ(Read(), "You receive 10 experience points / Well done.");
}

TEST_F(Notices, TellWhatTheServerSays) {
  PressLogin();
  EXPECT_EQ(After(PvpKillMessage{"Gold", 25}),
            "You received 25 battle points! / You have sunk Gold!");
  // A blank name is replaced by "Admiral", which therefore stands twice. The map's name is split
  // into words, a number like 2-1 gets "Map" before it, and an empty one becomes "the map".
  EXPECT_EQ(After(AdmiralSpawnAnnouncementMessage{" ", "TropicalMap"}),
            "Admiral Admiral has been spawned at Tropical Map.");
  EXPECT_EQ(After(AdmiralSpawnAnnouncementMessage{"Old Marrow", "2-1"}),
            "Admiral Old Marrow has been spawned at Map 2-1.");
  EXPECT_EQ(After(AdmiralSpawnAnnouncementMessage{}),
            "Admiral Admiral has been spawned at the map.");
  const struct {
    const char* type;
    int amount;
    const char *sku, *package;
  } cases[] = {{"pearls", 1, "pearls_50000", "50,000 Pearls"},
               {"pearls", 1500, "", "1,500 Pearls"},
               {"flares", 7, "x", "7 Flares"},
               {"premium_days", 1, "", "Premium 1 Day"},
               {"premium_days", 7, "", "Premium 7 Days"},
               {"premium_days", 30, "", "Premium 1 Month"},
               {"", 1, "", "shop"},
               {"Hats", 1, "", "Hats"}};
  for (auto& [type, amount, sku, package] : cases)
    EXPECT_EQ(After(WebShopRewardMessage{type, amount, sku}),
              Concat("You have successfully purchased the ", package, " package."));
  EXPECT_EQ(After(WebShopRewardMessage{"pearls", 0, ""}), "");
}

TEST_F(Notices, PushOlderOnesDownAndFade) {
  auto& notices = *RewardNotificationUI::Instance();
  notices.AddLine("first");
  notices.AddLine("second");
  Object &first = *Lines()[0], &second = *Lines()[1];
  const auto height = [](Object& line) { return line.Get<RectTransform>()->AnchoredPosition().y; };
  Step(0.05);
  EXPECT_EQ(height(second), 0);
  // After 0.05 s the older line has gone 0.4 of its 27 units, to -10.8.
  EXPECT_NEAR(height(first), -27 * 0.4f, 0.01f) << "on its way";
  // Counted from posting, both lines are still full at 2.65 s, half faded at 3.1 s and gone at
  // 3.55 s. The references to them must not be used after that.
  StepFor(2.6);
  EXPECT_EQ(height(first), -27);
  EXPECT_EQ(first.Get<CanvasGroup>()->alpha, 1);
  StepFor(0.45);
  EXPECT_NEAR(first.Get<CanvasGroup>()->alpha, 0.5, 0.03);
  StepFor(0.45);
  EXPECT_TRUE(Lines().empty());
}

TEST_F(Notices, AreReadableBesideEveryBar) {
  EnterWorld();
  for (Vec2 size : {Vec2{1024, 768}, {1280, 720}, {2400, 1080}, {3840, 2160}}) {
    SCOPED_TRACE(size.x);
    Stage::Get().Open(Screen::InMemory(int(size.x), int(size.y)));
    for (auto purpose : {ActionBar::Jump, ActionBar::Teleport, ActionBar::Logout}) {
      auto& bar = *ActionBar::For(purpose);
      bar.Show("CANCEL", "12", [] {});
      RewardNotificationUI::Instance()->AddLine("You receive 150 experience points");
      Step();
      const Rect line = Lines().back()->Get<RectTransform>()->ScreenBounds();
      // Heights grow upwards: the top of the line must stay below every part of the bar, not just
      // its frame. The newest line is taken, as it is the last child and stands highest.
      for (auto* part : bar.GetObject().GetAllBelow<RectTransform>())
        EXPECT_LE(line.Max().y, part->ScreenBounds().y);
      EXPECT_NEAR(line.Center().x, size.x / 2, 1);
      const float pixelsPerUnit = Element("RewardNotificationUI").Get<Canvas>()->PixelsPerUnit();
      // The least size grows with the screen: 15 pixels at a height of 720, 45 at 2160.
      EXPECT_GE(Lines().back()->Get<Text>()->Style().size * pixelsPerUnit, 15 * size.y / 720);
    }
    ActionBar::HideAll();
  }
}

}  // namespace
