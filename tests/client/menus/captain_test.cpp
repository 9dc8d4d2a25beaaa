/*
 * Tests the captain's cabin: his name, his badges, and the depot with its ships, designs and
 * boosters. CaptainTest works with a real database, whose answers take real time, while DepotTest
 * changes the player's state on the server directly. Changes to the server's objects are made
 * within a WorldScope of the server and show in the client after some steps. Both fixtures open
 * the inventory first, so a test starts on its pages.
 */
#include <algorithm>
#include <thread>

#include "client/harbour.h"
#include "engine/clock.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "persistence/test_database.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

namespace {

// The captain in his cabin, with a server that knows his account.
class CaptainTest : public DatabaseTest, protected Harbour {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    if (IsSkipped()) return;
    EnsureTables(connectionString);
    const std::string hash(64, '0');
    // Robin is there so that one name is already taken.
    RegisterAccount(connectionString, "Robin", "", hash);
    const int id = RegisterAccount(connectionString, "Gull", "", hash).playerId;
    // The login is saved as "gull" while the account is "Gull", so a rename has to find it
    // whatever its case.
    keyring["gull"] = "sea&salt";
    player.settings.SetInt("login_saved_count", 1);
    player.settings.SetString("login_saved_username_0", "gull");
    PressLogin("gull");
    AcceptLogin();
    Say(PlayerDataReadyMessage{});
    {
      WorldScope scope(server);
      server.Create("DatabaseManager").Add<DatabaseManager>();
      Ship().SetPlayerInfo("Gull", id);
    }
    // Outlasts the loading screen, which stays for about 3 seconds, so that the click reaches the
    // inventory.
    StepFor(3.5);
    Click("Inventory");
  }
  void TearDown() override {
    {
      WorldScope scope(server);
      // A skipped test has no manager. Otherwise it goes, with a step to carry that out, before
      // the base tears down the database it uses.
      if (auto* database = server.FindFirst<DatabaseManager>()) server.Destroy(database);
      server.Step(0.01);
    }
    DatabaseTest::TearDown();
  }

  // The ship as the server has it, since client is the server's end of the connection.
  ShipRouteMove& Ship() { return *client->Player()->Get<ShipRouteMove>(); }
  std::string Save(const std::string& name) {
    // Attempts that follow too closely are turned away, so this lets the pause go by first.
    StepFor(1.6);
    Type("UsernameInputRoot", name);
    Click("SaveUsernameBtn");
    const Stopwatch watch;
    // Waits on the real clock, for 20 seconds at most. Steps of a millisecond, each with a sleep
    // as long, keep the game's time from running ahead, or the client's limit of eight seconds
    // could pass before the database answers.
    while (TextOf("UsernameStatus") == "Saving username..." && watch.Seconds() < 20) {
      Step(0.001);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return TextOf("UsernameStatus");
  }
};

TEST_F(CaptainTest, TakesANewName) {
  EXPECT_EQ(TextOf("UsernameText"), "Gull");
  EXPECT_EQ(Element("UsernameInputRoot").Get<InputField>()->GetText(), "Gull");
  // Two letters are too few and 21 too many; a blank and a comma are not allowed.
  for (const char* name : {"ab", "abcdefghijklmnopqrstu", "a b c", "a,bc"})
    EXPECT_EQ(Save(name), "Username must be 3-20 (letters/numbers/_).") << name;
  // Comes right after the last attempt, without the pause that Save makes.
  Click("SaveUsernameBtn");
  EXPECT_EQ(TextOf("UsernameStatus"), "Please wait a moment before trying again.");
  // The blanks are cut off before the names are compared.
  EXPECT_EQ(Save(" Gull "), "This is already your current username.");
  // A name is taken whatever its case.
  EXPECT_EQ(Save("ROBIN"), "Username already exists.");
  EXPECT_EQ(Save("Heron"), "Username updated.");
  StepFor(0.1);
  EXPECT_EQ(TextOf("UsernameText"), "Heron");
  // A minute and a little later, 6 days, 23 hours and under 59 minutes are left, and the minutes
  // aren't shown.
  ShiftUtc(60);
  EXPECT_EQ(Save("Gull"), "You can change username once every 7 days. Next in 6d 23h.");
  // Sets the clock back, so that the shift doesn't reach later tests.
  ShiftUtc(-60);

  // The next login is one under the new name.
  EXPECT_EQ(keyring, (std::map<std::string, std::string>{{"Heron", "sea&salt"}}));
  EXPECT_EQ(player.settings.GetString("login_saved_username_0"), "Heron");
  EXPECT_EQ(Element("EmriLogin").Get<InputField>()->GetText(), "Heron");
}

TEST_F(CaptainTest, HearsTheAnswerOnAnotherPage) {
  Type("UsernameInputRoot", "Robin");
  Click("SaveUsernameBtn");
  // Leaves the page before the answer comes, so its own status line is out of sight and the
  // notices have to tell it.
  Click("Tab_Depot");
  const auto isTold = [&] {
    return std::ranges::any_of(Element("RewardNotifContainer").Children(), [&](Object* line) {
      return TextOf(*line) == "Username already exists.";
    });
  };
  const Stopwatch watch;
  while (!isTold() && watch.Seconds() < 20) {
    Step(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_TRUE(isTold());
}

TEST_F(CaptainTest, WaitsForAnAnswerEightSecondsAtMost) {
  {
    WorldScope scope(server);
    server.FindFirst<DatabaseManager>()->SetEnabled(false);  // its answers don't come through
  }
  Type("UsernameInputRoot", "Heron");
  Click("SaveUsernameBtn");
  const auto& save = *Element("SaveUsernameBtn").Get<Button>();
  // 7.8 seconds are within the limit and 8.2 beyond it, so the button has to come free in between.
  StepFor(7.8);
  EXPECT_FALSE(save.interactable);
  StepFor(0.4);
  EXPECT_TRUE(save.interactable);
  EXPECT_EQ(TextOf("UsernameStatus"), "No server response. Update server build and try again.");
}

// Both clients read the badge from the ship, which the server alone changes.
TEST_F(CaptainTest, WearsOneBadgeAtATime) {
  // Lists the options on show in their order, with a star behind the selected one.
  const auto choices = [this] {
    std::string names;
    for (Object* option : Element("Badges").Children())
      if (option->IsActive())
        names += option->FindBelow("Txt")->Get<Text>()->GetText() +
                 (option->Child("Selected")->IsActive() ? "*;" : ";");
    return names;
  };
  const auto choose = [this](size_t index) {
    size_t at = 0;
    for (Object* option : Element("Badges").Children())
      if (option->IsActive() && at++ == index)
        return Input::Get().Click(option->Get<RectTransform>()->ScreenBounds().Center());
  };
  {
    WorldScope scope(server);
    Ship().SetBpMedalSpriteId(130);
  }
  StepFor(0.1);
  Click("BadgesBtn");
  EXPECT_EQ(choices(), "First Blade*;1 of 100 early pirate.;No Badge;");
  choose(1);
  StepFor(0.1);
  EXPECT_FALSE(IsShown("BadgePopup"));
  // Choosing one badge takes off the other.
  EXPECT_TRUE(Ship().earlyPirateBadgeVisible && !Ship().bpMedalVisible);
  Click("BadgesBtn");
  StepFor(0.1);
  EXPECT_EQ(choices(), "First Blade;1 of 100 early pirate.*;No Badge;");
  // About 0.2 seconds after the last choice, so this one is turned away and the popup stays open.
  choose(2);
  StepFor(0.1);
  EXPECT_TRUE(IsShown("BadgePopup")) << "too soon";
  StepFor(1.5);
  choose(2);
  StepFor(0.1);
  EXPECT_FALSE(Ship().earlyPirateBadgeVisible || Ship().bpMedalVisible);

  {
    WorldScope scope(server);
    Ship().SetBpMedalSpriteId(0);
    // The early badge is for the first 100, and 101 is the first number beyond. With the medal
    // gone too, nothing is left to wear.
    Ship().SetPlayerInfo("Gull", 101);
  }
  StepFor(0.1);
  Click("BadgesBtn");
  StepFor(0.1);
  EXPECT_EQ(choices(), "No Badge*;");
  // Leaving the page has to close the popup, or it would be open on the return.
  Click("Tab_Depot");
  Click("Tab_Overview");
  EXPECT_FALSE(IsShown("BadgePopup"));
}

class DepotTest : public testing::Test, protected Harbour {
 protected:
  DepotTest() {
    EnterWorld();
    Click("Inventory");
    Click("Tab_Depot");
    StepFor(0.1);
  }
  // The server's own copy, so a check on it shows that a click got through to the server.
  PlayerElite& Fleet() { return *client->Player()->Get<PlayerElite>(); }
  void Earn(int points) {
    {
      WorldScope scope(server);
      Fleet().AddElitePoints(points);
    }
    // Gives the client time to receive the points and draw the page anew.
    StepFor(0.2);
  }
  // Each card as "title: button button", a locked one with its price.
  std::vector<std::string> Cards(const char* grid) {
    std::vector<std::string> cards;
    for (Object* card : Element(grid).Children()) {
      if (!card->IsActive()) continue;
      std::string text = card->FindBelow("Title")->Get<Text>()->GetText() + ":";
      for (const char* part : {"LockedOverlay", "SelectBtn", "WearBtn"})
        if (Object* shown = card->Child(part); shown->IsActive())
          text += " " + shown->GetBelow<Text>()->GetText();
      // Drops the bytes of characters outside ASCII, so a title compares by its plain letters.
      std::erase_if(text, [](char c) { return uint8_t(c) >= 0x80; });  // marks that nobody sees
      cards.push_back(text);
    }
    return cards;
  }
  void Press(const char* grid, size_t card, const char* button) {
    size_t at = 0;
    for (Object* each : Element(grid).Children())
      if (each->IsActive() && at++ == card)
        Input::Get().Click(each->Child(button)->Get<RectTransform>()->ScreenBounds().Center());
    StepFor(0.2);
  }
  float BarShare() { return Element("ELPBar").Get<Slider>()->Value(); }
};
using Texts = std::vector<std::string>;

TEST_F(DepotTest, ShowsWhatIsOwnedAndWhatComesNext) {
  EXPECT_EQ(Cards("EliteGrid"), (Texts{"New Player: Selected Worn", "Elite 1: 75,000 pearls"}));
  EXPECT_EQ(Cards("DesignGrid"), Texts{});
  EXPECT_EQ(TextOf("ELPBar"), "0 / 80,000");
  EXPECT_EQ(TextOf("GoalName"), "Elite 2");

  Earn(80000);
  // The points unlock Elite 2 by themselves, while Elite 1 keeps its price in pearls.
  EXPECT_EQ(Cards("EliteGrid"),
            (Texts{"New Player: Selected Worn", "Elite 1: 75,000 pearls", "Elite 2: Select Wear"}));
  EXPECT_EQ(TextOf("ELPBar"), "80,000 / 145,000");
  // 80,000 of 145,000 is 0.552: the bar starts from zero and not from the last goal.
  EXPECT_NEAR(BarShare(), 0.55, 0.01);
  EXPECT_EQ(TextOf("GoalName"), "Elite 3");

  {
    WorldScope scope(server);
    for (int level = 1; level <= 10; ++level) Fleet().UnlockElite(level);
    for (int level : {55, 66, 97, 98}) Fleet().UnlockElite(level);
  }
  StepFor(0.2);
  // New Player and levels 1 to 10 make 11. Of the four further levels three are designs, in a grid
  // of their own, and one belongs here.
  EXPECT_EQ(Cards("EliteGrid").size(), 12);
  EXPECT_FALSE(IsShown("GoalCaption")) << "there is no next ship";
  EXPECT_EQ(Cards("DesignGrid"), (Texts{"Raid Map Design: Select Wear", "Ghost Ship: Select Wear",
                                        "Ghost Ship 2: Select Wear"}));
  EXPECT_EQ(TextOf("ELPBar"), "80,000 / MAX");
  // The points are the same as before, but with no goal left the bar is full.
  EXPECT_EQ(BarShare(), 1);
}

TEST_F(DepotTest, ChangesShipsOneAtATime) {
  Earn(80000);
  Press("EliteGrid", 2, "SelectBtn");
  // Comes 0.2 seconds after the first click and has to be ignored.
  Press("EliteGrid", 0, "WearBtn");
  StepFor(1.5);
  EXPECT_EQ(Fleet().equippedElite, 2);
  // Selecting a ship also puts on its looks; wearing another one is a second step.
  EXPECT_EQ(Fleet().wornElite, 2) << "the second click came too soon";
  Press("EliteGrid", 0, "WearBtn");
  StepFor(1);
  // Now the two differ: he sails Elite 2 and wears the looks of New Player.
  EXPECT_EQ(Cards("EliteGrid").at(0), "New Player: Select Worn");
  EXPECT_EQ(Cards("EliteGrid").at(2), "Elite 2: Selected Wear");
}

TEST_F(DepotTest, ServesTheNextCaptainToo) {
  Earn(80000);
  {
    WorldScope scope(server);
    client->Close();
  }
  StepFor(5);
  // The same client enters again with a new ship, so the page must follow that one and not show
  // the points of the former.
  EnterWorld();
  Click("Inventory");
  Click("Tab_Depot");
  EXPECT_EQ(TextOf("ELPBar"), "0 / 80,000");
  Earn(80000);
  Press("EliteGrid", 2, "SelectBtn");
  StepFor(1.5);
  EXPECT_EQ(Fleet().equippedElite, 2);
}

TEST_F(DepotTest, PremiumEndsWithItsCard) {
  const auto cards = [this] {
    std::string texts;
    // The list has other children too, so the name and the active state pick out the cards.
    for (Object* card : Element("BoosterContent").FindBelow("Content")->Children())
      if (card->name == "BoosterCard" && card->IsActive())
        texts += card->FindBelow("BoosterName")->Get<Text>()->GetText() + " " +
                 card->FindBelow("Time")->Get<Text>()->GetText() + ";";
    return texts;
  };
  Click("Tab_Booster");
  EXPECT_EQ(cards(), "");
  Object& empty = *Element("BoosterContent").FindBelow("EmptyState");
  EXPECT_TRUE(empty.IsActive());
  {
    WorldScope scope(server);
    auto& bag = *client->Player()->Get<PlayerInventory>();
    bag.AddBooster("booster_gunner", 1);
    // A minute short of three days shows as 2d 23h.
    bag.ServerGrantPremiumSeconds(3 * 86400 - 60);
  }
  StepFor(0.2);
  EXPECT_EQ(cards(), "Gunner Infinite time;Premium 2d 23h;");
  EXPECT_FALSE(empty.IsActive());
  // Goes a minute past the end of the premium. The next step has to take its card away, while the
  // booster without an end stays.
  ShiftUtc(3 * 86400);
  Step();
  EXPECT_EQ(cards(), "Gunner Infinite time;");
  // Sets the clock back for the tests that follow.
  ShiftUtc(-3 * 86400);
}

}  // namespace
