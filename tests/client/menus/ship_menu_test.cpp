/*
 * Checks how cannons and sails move between a ship and its storage, and what the equipment window
 * says about them. EquipmentOrderTest gives orders directly as a client, lets the sea run past the
 * wait between orders, then looks at the server's inventory and at the refusal shown in the
 * dialog. ShipMenuTest fills the inventory on the server, opens the window and works it with the
 * pointer. Both rely on the shared Dialog, which holds one question at a time.
 */
#include "client/harbour.h"
#include "client/kit/dialog.h"
#include "client/menus/ship_menu_ui.h"
#include "client/menus/ship_overview_ui.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

// A captain who orders what the window would, and what it never would.
class EquipmentOrderTest : public testing::Test {
 protected:
  // The types come from the command alone; type_identity_t keeps the arguments out of the
  // deduction, so a literal such as "cannon_30pound" converts to whatever the command takes.
  template <class... Args>
  void Order(const Command<Args...>& command, const std::type_identity_t<Args>&... args) {
    {
      WorldScope scope(client);
      command(args...);
    }
    // Longer than the wait between orders, so that one order never spoils the next.
    sea.StepFor(1.6);
  }
  // What the server has told him since the last question.
  std::string Refusal() {
    WorldScope scope(client);
    Dialog& dialog = Dialog::Shared();
    if (!dialog.IsOpen()) return "";
    // Closing it makes the next call return "" unless a new refusal has come. The text can still
    // be read afterwards, because the dialog's object remains.
    dialog.Close();
    return dialog.GetObject().FindBelow("Question")->Get<Text>()->GetText();
  }

  // The order of these members matters: each is initialized from those above it, and both players
  // have joined before the ship is looked up.
  Sea sea;
  World &client = sea.Join(), &other = sea.Join();
  ShipRouteMove& ship = sea.ServerShip(client);
  PlayerInventory& inventory = *ship.Get<PlayerInventory>();
  ShipMenuUI& own = *sea.OwnShip(client).Get<ShipMenuUI>();
};

// Compared letter by letter with what the dialog shows, so the spelling must stay the same on both
// sides.
constexpr char inCombat[] = "You cant change cannons or sails while in combat.";
constexpr char mixed[] =
    "You can't have repair cannons and damage cannons active at the same time.";

TEST_F(EquipmentOrderTest, ForgedOnesMoveNothing) {
  inventory.AddToStorage("cannon_30pound", 100);
  inventory.AddSailToStorage("sail_small", 10);
  // 76 is refused even though 100 are in storage, so it is the number itself that is too high, not
  // the stock that is too small.
  for (int quantity : {0, -1, 76}) Order(own.CmdMoveCannonsToActive, "cannon_30pound", quantity);
  Order(own.CmdMoveCannonsToActive, "sail_small", 1);
  Order(own.CmdMoveCannonsToActive, "cannon_of_gold", 1);
  Order(own.CmdMoveSailToEquipped, "sail_small", 4);
  Order(own.CmdMoveSailToEquipped, "cannon_30pound", 1);
  {
    // The other player gives the order through his view of this ship, which must not count as the
    // owner's.
    WorldScope scope(other);
    sea.ShipSeenBy(other, client)->Get<ShipMenuUI>()->CmdEquipAllCannons();
  }
  sea.StepFor(0.2);
  EXPECT_EQ(inventory.GetActiveCount() + inventory.GetEquippedSailCount(), 0);
  EXPECT_EQ(inventory.storageItems.Items(), (ItemList{{"cannon_30pound", 100}}));
  EXPECT_EQ(inventory.storageSails.Items(), (ItemList{{"sail_small", 10}}));

  // About 890 orders in 8.9 seconds, of which six count. With a wait of 1.5 seconds they fall at
  // 0, 1.5, 3, 4.5, 6 and 7.5, and the seventh would come at 9. Orders dropped during the wait
  // must not start it anew, or only the first would count.
  const double end = sea.time + 8.9;
  while (sea.time < end) {
    {
      WorldScope scope(client);
      own.CmdMoveCannonsToActive("cannon_30pound", 1);
    }
    sea.Step(0.01);
  }
  EXPECT_EQ(inventory.GetActiveCount(), 6);
}

TEST_F(EquipmentOrderTest, WaitForTheEndOfAFight) {
  inventory.AddToStorage("cannon_30pound", 10);
  // The fight is dated from this moment. The first order comes 3 seconds later and the popup's
  // request after 4.6, both too early; the last order, after 5.1, passes.
  ship.Get<PlayerHealth>()->lastDamagedTime = sea.server.time;
  sea.StepFor(3);
  Order(own.CmdEquipAllCannons);
  EXPECT_EQ(Refusal(), inCombat);
  {
    WorldScope scope(client);
    // Asking for the popup is refused like an order, but doesn't start the wait: the order half a
    // second later goes through.
    own.CmdTryOpenMovePopup("cannon_30pound", true, false);
  }
  sea.StepFor(0.1);
  EXPECT_EQ(Refusal(), inCombat);
  EXPECT_EQ(inventory.GetActiveCount(), 0);
  sea.StepFor(0.4);
  Order(own.CmdEquipAllCannons);
  EXPECT_EQ(Refusal(), "");
  EXPECT_EQ(inventory.GetActiveCount(), 10);
}

TEST_F(EquipmentOrderTest, CannonsThatRepairStayAmongThemselves) {
  inventory.AddToStorage("cannon_repair_l1", 1);
  inventory.AddToStorage("cannon_50pound", 5);
  Order(own.CmdMoveCannonsToActive, "cannon_repair_l1", 1);
  Order(own.CmdMoveCannonsToActive, "cannon_50pound", 5);
  EXPECT_EQ(Refusal(), mixed);
  // Equipping everything is refused as a whole, and the repair cannon that was already active
  // stays.
  Order(own.CmdEquipAllCannons);
  EXPECT_EQ(Refusal(), mixed);
  EXPECT_EQ(inventory.activeItems.Items(), (ItemList{{"cannon_repair_l1", 1}}));
  // With no cannon active, the same order chooses the damage cannons and leaves the repair cannon
  // in storage. The last order then tries the mixture the other way round.
  Order(own.CmdEjectAllCannons);
  Order(own.CmdEquipAllCannons);
  EXPECT_EQ(inventory.activeItems.Items(), (ItemList{{"cannon_50pound", 5}}));
  Order(own.CmdMoveCannonsToActive, "cannon_repair_l1", 1);
  EXPECT_EQ(Refusal(), mixed);
}

TEST_F(EquipmentOrderTest, SailsChangeTheSpeed) {
  inventory.AddSailToStorage("sail_basic", 1);
  inventory.AddSailToStorage("sail_small", 1);
  // Takes down whatever the ship carries, so that bare is the speed without any sail.
  Order(own.CmdEjectAllSails);
  const float bare = ship.speedMultiplier;
  Order(own.CmdMoveSailToEquipped, "sail_basic", 1);
  Order(own.CmdMoveSailToEquipped, "sail_small", 1);
  // The two sails together add 4.5%, the figure the window shows for the same pair in
  // ShipMenuTest.
  EXPECT_FLOAT_EQ(ship.speedMultiplier, 1.045f * bare);
  Order(own.CmdEjectAllSails);
  EXPECT_FLOAT_EQ(ship.speedMultiplier, bare);
}

class ShipMenuTest : public testing::Test, protected Harbour {
 protected:
  ShipMenuTest() {
    EnterWorld();
    {
      WorldScope scope(server);
      auto& bag = *client->Player()->Get<PlayerInventory>();
      bag.AddToActive("cannon_30pound", 20);
      bag.AddToStorage("cannon_30pound", 30);
      bag.AddSailToEquipped("sail_basic", 1);
      bag.AddSailToEquipped("sail_small", 1);
      bag.AddSailToStorage("sail_small", 4);
    }
    // Brings the server's changes to the client before the window opens.
    StepFor(0.2);
    Click("Inventory");
    Click("Tab_Equipment");
    StepFor(0.1);
  }

  Object& Column(const char* name) { return *Element("ShipMenu").FindBelow(name); }
  std::string Header(const char* column) {
    return Column(column).FindBelow("Txt")->Get<Text>()->GetText();
  }
  static Vec2 MiddleOf(Object& part) { return part.Get<RectTransform>()->ScreenBounds().Center(); }
  std::vector<Object*> Cards(const char* column) {
    std::vector<Object*> cards;
    for (Object* card : Column(column).FindBelow("Content")->Children())
      if (card->name == "Slot" && card->IsActive()) cards.push_back(card);
    return cards;
  }
  Object& DialogPart(const char* name) { return *Dialog::Shared().GetObject().FindBelow(name); }
  void Answer(const char* button) {
    Input::Get().Click(DialogPart(button).Get<RectTransform>()->ScreenBounds().Center());
    StepFor(0.2);
  }
  std::string Count() {
    // A word that can't be mistaken for a count, so a missing dialog shows plainly in a failed
    // check.
    return Dialog::Shared().IsOpen() ? DialogPart("Count").Get<Text>()->GetText() : "closed";
  }
};

TEST_F(ShipMenuTest, MountsCannonsByClickAndByDrag) {
  EXPECT_EQ(Header("EquipCol"), "Equipped (20/25)");
  EXPECT_EQ(Header("StorageCol"), "In storage (30)");
  Input::Get().Click(MiddleOf(*Cards("StorageCol").at(0)));
  StepFor(0.2);
  // 30 are in storage, but 25 - 20 = 5 places are free.
  EXPECT_EQ(Count(), "5/5");
  Answer("Confirm");
  EXPECT_EQ(Header("EquipCol"), "Equipped (25/25)");
  EXPECT_EQ(Header("StorageCol"), "In storage (25)");
  // Lets the wait after the confirmed order pass before the drag begins.
  StepFor(1.5);

  Input& input = Input::Get();
  input.MoveMouse(MiddleOf(*Cards("EquipCol").at(0)));
  input.Press(Key::Mouse0);
  Step();
  // The column's heading takes the drop as well as its cards do. The step that follows lets the
  // column light up while the button is still down.
  input.MoveMouse(MiddleOf(*Column("StorageCol").FindBelow("Txt")));
  Step();
  EXPECT_TRUE(Column("StorageCol").Child("Selected")->IsActive());
  input.Release(Key::Mouse0);
  StepFor(0.2);
  EXPECT_FALSE(Column("StorageCol").Child("Selected")->IsActive());
  EXPECT_EQ(Count(), "25/25");
  Answer("Cancel");
  EXPECT_EQ(Header("StorageCol"), "In storage (25)");
}

TEST_F(ShipMenuTest, TellsWhatTheShipIsWorth) {
  {
    WorldScope scope(server);
    auto& bag = *client->Player()->Get<PlayerInventory>();
    // Leaves 20 - 10 = 10 of the old cannons; with 15 new ones all 25 places are taken, by two
    // kinds and so on two cards.
    bag.MoveToStorage("cannon_30pound", 10);
    bag.AddToActive("cannon_50pound", 15);
  }
  StepFor(0.2);
  EXPECT_EQ(Cards("EquipCol").size(), 2);
  EXPECT_EQ(TextOf("ShipNameText"), "New Player - 0% DMG - 15,000 HP\nNew Player (Worn)");
  EXPECT_EQ(TextOf("Val_Speed"), "3.9 /s (x0.88)");
  const std::string cannons = TextOf("ValuesTxt"), sails = TextOf("SailValuesTxt");
  for (const char* value : {"25/25", "80%", "5.8", "8%", "x2", "4.3s"})
    EXPECT_NE(cannons.find(">" + std::string(value) + "<"), cannons.npos) << value << cannons;
  for (const char* value : {"2/3", "+4.5%", "x0.9144"})
    EXPECT_NE(sails.find(">" + std::string(value) + "<"), sails.npos) << value << sails;
}

TEST_F(ShipMenuTest, IsOnlyForShipsThatHaveOne) {
  const Object& ship = LocalPlayer()->GetObject();
  // The fixture has clicked this button before, and here the ship still has its ShipMenuUI. Only
  // the click after the removal decides the checks.
  Click("Inventory");
  player.Destroy(ship.Get<ShipMenuUI>());
  Step();
  Click("Inventory");
  EXPECT_FALSE(IsShown("ShipMenu"));
  EXPECT_TRUE(ship.Get<ShipOverviewUI>()->showWindow);
}

}  // namespace
