/*
 * Checks how pirates move between a ship's storage and its deck, first through the orders a client
 * sends, then through the window that sends them. The first test writes a Crew into the server's
 * inventory, gives one order as a client and compares the Crew it reads back. The window's tests
 * reach the same counts by clicks, drags and a dialog that asks for a number. What the server
 * holds shows in the window after the world has stepped, and orders that follow each other too
 * fast are dropped, so the waits between steps matter.
 */
#include "client/harbour.h"
#include "client/kit/dialog.h"
#include "client/menus/crew_menu_ui.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

// How many pirates of level 1 and 2 are in storage, and how many aboard.
struct Crew {
  // Braced values follow this order: {20, 0, 230, 0} is 20 of level 1 in storage and 230 of level
  // 1 aboard.
  int stored, stored2, aboard, aboard2;
  bool operator==(const Crew&) const = default;
};

void Set(PlayerInventory& bag, const Crew& crew) {
  bag.storagePirates = crew.stored;
  bag.storagePiratesLevel2 = crew.stored2;
  bag.equippedPirates = crew.aboard;
  bag.equippedPiratesLevel2 = crew.aboard2;
}

Crew CrewOf(const PlayerInventory& bag) {
  return {bag.storagePirates, bag.storagePiratesLevel2, bag.equippedPirates,
          bag.equippedPiratesLevel2};
}

TEST(CrewOrderTest, MovesAsManyAsThereAreAndFit) {
  Sea sea;
  World &client = sea.Join(), &other = sea.Join();
  PlayerInventory& bag = *sea.ServerShip(client).Get<PlayerInventory>();
  const CrewMenuUI& own = *sea.OwnShip(client).Get<CrewMenuUI>();
  const auto& aboard = own.CmdMovePiratesToEquipped;
  const auto& ashore = own.CmdMovePiratesToStorage;
  // Both levels share the 240 places. With 225 aboard there is room for 15, so "whoever fits"
  // takes all 12 of level 2 and then 3 of level 1. A number above the stock is cut down to it, as
  // 50 becomes 7, but 241 is refused outright, although 240 of the 300 would fit. A name that is
  // neither level, such as "parrot", draws on both, level 2 first.
  const struct {
    const char* what;
    Crew before;
    std::function<void()> order;
    Crew after;
  } cases[] = {
      {"no more than 240", {20, 0, 230, 0}, [&] { aboard("pirate_l1", 20); }, {10, 0, 240, 0}},
      {"full", {5, 5, 200, 40}, [&] { aboard("pirate_l2", 5); }, {5, 5, 200, 40}},
      {"any, the strong first", {10, 3, 0, 0}, [&] { aboard("", 5); }, {8, 0, 2, 3}},
      {"any, back", {0, 0, 10, 3}, [&] { ashore("parrot", 5); }, {2, 3, 8, 0}},
      {"all of a level", {0, 0, 9, 7}, [&] { ashore("pirate_l2", 50); }, {0, 7, 9, 0}},
      {"none", {20, 20, 20, 20}, [&] { aboard("pirate_l1", 0); }, {20, 20, 20, 20}},
      {"fewer", {20, 20, 20, 20}, [&] { ashore("pirate_l1", -1); }, {20, 20, 20, 20}},
      {"too many", {300, 0, 0, 0}, [&] { aboard("pirate_l1", 241); }, {300, 0, 0, 0}},
      {"whoever fits", {20, 12, 225, 0}, [&] { own.CmdEquipAllPirates(); }, {17, 0, 228, 12}},
      {"everybody back", {1, 2, 3, 4}, [&] { own.CmdEjectAllPirates(); }, {4, 6, 0, 0}},
      {"somebody else's",
       {20, 20, 0, 0},
       [&] {
         // The innermost scope counts, so this order comes from the other player, through his own
         // view of the ship.
         WorldScope scope(other);
         sea.ShipSeenBy(other, client)->Get<CrewMenuUI>()->CmdEquipAllPirates();
       },
       {20, 20, 0, 0}},
  };
  for (const auto& [what, before, order, after] : cases) {
    Set(bag, before);
    {
      WorldScope scope(client);
      order();
    }
    // Outlasts the wait between two orders; otherwise the next case would be dropped because of
    // this one.
    sea.StepFor(1.6);
    EXPECT_EQ(CrewOf(bag), after) << what;
  }

  // A forged order takes its time, too.
  Set(bag, {20, 0, 0, 0});
  {
    WorldScope scope(client);
    // Both orders arrive within one wait. The first is refused but still starts it, so the second,
    // which alone would move 5, moves nothing.
    aboard("pirate_l1", -1);
    aboard("pirate_l1", 5);
  }
  sea.StepFor(1.6);
  EXPECT_EQ(CrewOf(bag), (Crew{20, 0, 0, 0}));
}

class CrewMenuTest : public testing::Test, protected Harbour {
 protected:
  CrewMenuTest() {
    EnterWorld();
    Click("Crew");
  }

  PlayerInventory& Bag() { return *client->Player()->Get<PlayerInventory>(); }
  // Changes the server's inventory, then steps so that the window can show the new counts.
  void Have(const Crew& crew) {
    {
      WorldScope scope(server);
      Set(Bag(), crew);
    }
    StepFor(0.2);
  }
  Object& Column(const char* name) { return *Element("CrewMenu").FindBelow(name); }
  // From left to right: how many, of whom.
  std::string Cards(const char* column) {
    std::string cards;
    // Slots that are switched off hold nobody at the moment and must not be listed.
    for (Object* card : Column(column).FindBelow("Content")->Children())
      if (card->name == "Slot" && card->IsActive())
        cards += card->FindBelow("Qty")->Get<Text>()->GetText() + ' ' +
                 card->FindBelow("Name")->Get<Text>()->GetText() + ", ";
    return cards;
  }
  static Vec2 MiddleOf(Object& part) { return part.Get<RectTransform>()->ScreenBounds().Center(); }
  void ClickOn(Object& part) {
    Input::Get().Click(MiddleOf(part));
    StepFor(0.2);
  }
  Object& FirstCard(const char* column) {
    for (Object* card : Column(column).FindBelow("Content")->Children())
      if (card->name == "Slot" && card->IsActive()) return *card;
    throw std::runtime_error("no card");
  }
  Object& Ask(const char* part) { return *Dialog::Shared().GetObject().FindBelow(part); }
  std::string Asked() {
    if (!Dialog::Shared().IsOpen()) return "";
    return Ask("Question").Get<Text>()->GetText() + ' ' + Ask("Count").Get<Text>()->GetText();
  }
};

TEST_F(CrewMenuTest, CallsPiratesAboardByClickAndByDrag) {
  Have({20, 0, 230, 0});
  EXPECT_EQ(TextOf("BarText"), "230/240");
  ClickOn(FirstCard("StorageCol"));
  // 20 are in storage but only 240 - 230 = 10 fit, so 10 is both the number offered and the most
  // he can choose.
  EXPECT_EQ(Asked(), "EQUIP PIRATES 10/10");
  ClickOn(Ask("Confirm"));
  EXPECT_EQ(Cards("StorageCol"), "10 Pirate, ");
  EXPECT_EQ(Cards("EquipCol"), "240 Pirate, ");
  ClickOn(FirstCard("StorageCol"));
  EXPECT_EQ(Asked(), "");  // no room

  Have({0, 12, 235, 0});
  Input& input = Input::Get();
  input.MoveMouse(MiddleOf(FirstCard("StorageCol")));
  input.Press(Key::Mouse0);
  // The press and the move each get a step of their own, so that the window sees a drag and not a
  // click.
  Step();
  input.MoveMouse(MiddleOf(Column("EquipCol")));
  Step();
  input.Release(Key::Mouse0);
  StepFor(0.2);
  EXPECT_EQ(Asked(), "EQUIP PIRATES 5/5");
  ClickOn(Ask("Confirm"));
  // The last order was given less than the wait ago. The dialog stays open with its number, so the
  // same answer works later.
  EXPECT_EQ(Asked(), "EQUIP PIRATES 5/5");  // he must wait a moment
  StepFor(1.5);
  ClickOn(Ask("Confirm"));
  EXPECT_EQ(Cards("EquipCol"), "235 Pirate, 5 Pirate 2, ");

  ClickOn(FirstCard("EquipCol"));
  EXPECT_EQ(Asked(), "STORE PIRATES 235/235");
  // Hiding the menu must take its open question along.
  Element("CrewMenu").SetActive(false);
  StepFor(0.1);
  EXPECT_EQ(Asked(), "");
}

TEST_F(CrewMenuTest, TellsWhoIsThereAndWhatTheyCarry) {
  {
    WorldScope scope(server);
    Bag().AddCrewEquip("crew_dagger", 3);
    Bag().AddCrewEquip("crew_chainmail", 1250);
  }
  Have({0, 12, 0, 0});
  EXPECT_EQ(Cards("StorageCol"), "12 Pirate 2, ");
  Have({7, 12, 0, 0});
  // Level 1 stands to the left of level 2, even though its card appeared later.
  EXPECT_EQ(Cards("StorageCol"), "7 Pirate, 12 Pirate 2, ");
  EXPECT_EQ(Column("CrewRow_crew_chainmail").FindBelow("Qty")->Get<Text>()->GetText(), "x1,250");
  const std::string summary = TextOf("SummaryTxt");
  // The brackets of the text's markup enclose each value, so 19, which is 7 + 12, can't be found
  // inside a longer number.
  for (const char* value : {"0/240", "19", "+20024", "+36"})
    EXPECT_NE(summary.find(">" + std::string(value) + "<"), summary.npos) << value << summary;
}

}  // namespace
