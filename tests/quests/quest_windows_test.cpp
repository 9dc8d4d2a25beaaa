/*
 * Checks that a client's quest log and quest dialog follow the progress kept on its server. Both
 * worlds live in one sea: a test writes progress into the server's QuestManager, steps the sea so
 * that the client gets it, then reads the texts and buttons of the client's windows. Clicks go the
 * other way, through the client's input to the server.
 */
#include "client/kit/tooltip.h"
#include "client/kit/window.h"
#include "client/menus/quest_tracker_ui.h"
#include "client/shell/localization_manager.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/rect_transform.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "quests/quest_giver.h"
#include "quests/quest_npc_ui.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

// A player with quests, who sees the dialog and the log.
class QuestWindowsTest : public testing::Test {
 protected:
  QuestWindowsTest() {
    WorldScope scope(client);
    Stage::Get().Open(Screen::InMemory(1280, 720));
    for (const char* screen : {"dialog", "log", "log_button"})
      client.Instantiate(*client.Template(Concat("screens/quests/", screen)));
    sea.Step();
  }

  // Writes to the server's copy, so the client has to learn of it over the network, and the 0.2
  // seconds leave time for that. State 1 is a quest in progress, 2 one that is ready to hand in
  // and 3 one that is done.
  void Set(const std::string& questId, QuestProgress progress) {
    quests.progress.Set(size_t(quests.GetQuestIndexById(questId)), progress);
    sea.StepFor(0.2);
  }
  void ShowQuest(const std::string& questId, const std::string& mapId) {
    WorldScope scope(client);
    auto& own = *sea.OwnShip(client).Get<QuestManager>();
    QuestNpcUI::CreateInstance()->ShowQuest(own, own.GetQuestIndexById(questId), mapId);
    sea.StepFor(0.1);
  }
  Object& Part(const char* window, const char* name) {
    return *client.FindAny(window, true)->FindBelow(name);
  }
  // Whether a text can be read below a part, apart from marks that nobody sees.
  testing::AssertionResult Shows(Object& part, std::string_view text) {
    // The texts are joined with a line break after each, so one expected string can span several
    // Text parts. The whole goes into the result, so a failure prints what could be read.
    std::string all;
    for (Text* line : part.GetAllBelow<Text>()) all += line->GetText() + "\n";
    all = WithoutMarks(all);
    return testing::AssertionResult(all.find(text) != all.npos) << all;
  }
  bool CanPress(const char* button) {
    Object& object = Part("QuestPanel", button);
    return object.IsActive() && object.Get<Button>()->interactable;
  }
  void Press(const char* button) {
    WorldScope scope(client);
    // Clicks the middle of the button on the screen instead of calling its handler; the one step
    // afterwards lets the client take the click in.
    Input::Get().Click(Part("QuestPanel", button).Get<RectTransform>()->ScreenBounds().Center());
    sea.Step();
  }

  // The order matters: client is joined through sea, and quests is looked up from client.
  Sea sea;
  World& client = sea.Join({.headless = false});
  QuestManager& quests = *sea.ServerShip(client).Get<QuestManager>();
};

TEST_F(QuestWindowsTest, TheLogFollowsTheQuests) {
  {
    WorldScope scope(client);
    client.FindFirst<QuestTrackerUI>()->TogglePanel();
  }
  sea.StepFor(0.1);
  Object& list = Part("QuestTrackerPanel", "Content");
  EXPECT_TRUE(Shows(list, "No active quest."));

  Set("quest_1_1", {.state = 1, .kills = 2, .collects = 3});
  Set("quest_1_2", {.state = 3});
  // Two of five kills leave their goal plain, while three of three collects put the finished goal
  // inside a colour tag.
  EXPECT_TRUE(Shows(list, "First Blood\nDefeat 5 x Orcas (2/5)\n<color="));
  EXPECT_TRUE(Shows(list, ">Collect 3 x Glitters (3/3)</color>\n- Map 1-1"));
  EXPECT_FALSE(Shows(list, "Into Dangerous Waters"));
  EXPECT_FALSE(Shows(list, "No active quest."));

  Set("quest_1_1", {.state = 2, .kills = 5, .collects = 3});
  EXPECT_TRUE(Shows(list, "Deliver to Tarry Ned Crowse - Map 1-2"));
  {
    WorldScope scope(client);
    // No progress changes here, so the log has to rewrite itself for the new language alone.
    LocalizationManager::EnsureExists().SetLanguage("de", false);
  }
  sea.Step();
  EXPECT_TRUE(Shows(list, "Abgeben bei Tarry Ned Crowse - Karte 1-2"));
}

TEST_F(QuestWindowsTest, TheDialogFollowsItsQuest) {
  Set("quest_1_3", {.state = 1, .kills = 1});
  ShowQuest("quest_1_3", "1-1");
  Object& details = Part("QuestPanel", "QuestInfo");
  EXPECT_TRUE(Shows(details, "Defeat 4 x Trankus (1/4)\nDefeat 3 x Orcas (0/3)"));
  EXPECT_FALSE(CanPress("Redeem rewardBtn"));
  EXPECT_TRUE(CanPress("Cancel questBtn"));

  Set("quest_1_3", {.state = 2, .kills = 4, .kills2 = 3});
  EXPECT_TRUE(Shows(details, "COMPLETED! Claim your reward."));
  ASSERT_TRUE(CanPress("Redeem rewardBtn"));
  Press("Redeem rewardBtn");
  EXPECT_FALSE(CanPress("Redeem rewardBtn"));  // nor could a second click order anything
  EXPECT_FALSE(CanPress("Cancel questBtn"));

  Set("quest_1_3", {.state = 3});
  EXPECT_TRUE(Shows(details, "Quest Completed!"));
  // CanPress would also be false for a button that is shown but switched off; here it has to be
  // hidden.
  EXPECT_FALSE(Part("QuestPanel", "Redeem rewardBtn").IsActive());
}

TEST_F(QuestWindowsTest, EveryRewardHasAName) {
  ShowQuest("quest_1_1", "1-1");
  std::string names;
  for (Object* reward : Part("QuestPanel", "RewardIcons").Children())
    if (reward->IsActive()) names += reward->Get<Tooltip>()->GetTip().title + ", ";
  EXPECT_EQ(names, "Gold, Experience points, Flares, ");
}

TEST_F(QuestWindowsTest, ADoubleClickOnASlowLineAcceptsOnce) {
  const Vec2 giver = PlaceOfGiver("1-1");
  auto& ship = *quests.Get<MapZoneManager>();
  ship.ServerTeleportToMap("1-1", giver.x, giver.y - 3);
  sea.StepFor(1);
  client.ForEach<QuestIslandIcon>([&](QuestIslandIcon& captain) {
    WorldScope scope(client);
    if (captain.mapId == "1-1") captain.TryHandleClickFromWorldInput();
  });
  sea.StepFor(0.1);
  // Set once the dialog is open, so that the orders are slow but the opening is not. The second
  // click follows one step after the first, and 0.25 seconds later the button has to be off.
  sea.network.delay = 0.15;
  Press("Accept questBtn");
  Press("Accept questBtn");
  sea.StepFor(0.25);
  EXPECT_FALSE(CanPress("Accept questBtn"));
  sea.StepFor(0.3);
  EXPECT_EQ(quests.GetQuestState(0), 1);
  EXPECT_TRUE(Shows(Part("QuestPanel", "QuestCard"), "In Progress"));

  ship.ServerTeleportToMap("1-1", giver.x, giver.y - 5);
  sea.StepFor(1);
  EXPECT_FALSE(client.FindFirst<QuestNpcUI>()->IsVisibleForMap(""));
}

TEST_F(QuestWindowsTest, OnlyTheCaptainWhoPaysTakesAQuestBack) {
  Set("quest_1_1", {.state = 2});
  ShowQuest("quest_1_1", "1-1");
  // The quest is ready, but this captain is on map 1-1 and the reward is paid on 1-2, so the
  // dialog names the place and the button stays off.
  EXPECT_TRUE(Shows(Part("QuestPanel", "QuestInfo"), "Deliver to Tarry Ned Crowse in Map 1-2."));
  EXPECT_FALSE(CanPress("Redeem rewardBtn"));

  const auto& dialog = *client.FindFirst<QuestNpcUI>();
  EXPECT_TRUE(dialog.IsVisibleForMap("1-1"));
  EXPECT_FALSE(dialog.IsVisibleForMap("1-2"));
  quests.Get<MapZoneManager>()->ServerTeleportToMap("1-2", 0, 0);
  sea.StepFor(1);
  EXPECT_FALSE(dialog.IsVisibleForMap(""));
}

}  // namespace
