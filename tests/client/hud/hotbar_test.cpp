/*
 * Plays the hotbar, the item lists and the action buttons by mouse and keys, and reads back what
 * the screen shows. Goods are given in the server's world by Give, which steps until the client
 * knows of them. Row finds an entry of the open list, Drag carries it to a slot, and Bar() writes
 * the nine slots as one string to compare. The last test also stops the server and starts another,
 * to see the bar come back.
 */
#include "client/harbour.h"
#include "client/hud/ammo_hotbar.h"
#include "client/hud/ammo_selection_ui.h"
#include "client/hud/harpoon_selection_ui.h"
#include "client/hud/hotbar_slot.h"
#include "client/hud/item_face.h"
#include "combat/speed_boost_ability.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/ui.h"
#include "player/player_inventory.h"

namespace {

// A player with the bars of a fight on his screen. What he has is given on the server.
class HotbarTest : public testing::Test, protected Harbour {
 protected:
  HotbarTest() { EnterWorld(); }

  void Give(auto&& give) {
    WorldScope scope(server);
    give(*client->Player()->Get<PlayerInventory>());
    for (int i = 0; i < 60; ++i) Step();  // small changes are told after a while
  }
  template <class T>
  T& Own() {
    return *LocalPlayer()->Get<T>();
  }

  static std::string Slot(int number) { return "HotbarSlot_" + std::to_string(number); }
  // The items on the bar, from the left; the marked one in brackets.
  std::string Bar() {
    std::string bar;
    for (int i = 1; i <= 9; ++i) {
      Object& slot = Element(Slot(i));
      const std::string& item = slot.GetBelow<ItemFace>(true)->ItemId();
      bar +=
          (i > 1 ? " " : "") + (slot.Child("Selected")->IsActiveSelf() ? "[" + item + "]" : item);
    }
    // An empty slot adds only its blank, so gaps show as longer runs of blanks. Those at the end
    // are cut. If nothing else is there, the search gives npos, and npos + 1 wraps to 0, which
    // makes the result "".
    return bar.substr(0, bar.find_last_not_of(' ') + 1);
  }
  // The row of the open list that shows this name.
  Object& Row(const std::string& name) {
    for (Object* row : Element("ItemPopup").Children())
      if (row->name == "Row" && row->IsActive() &&
          row->FindBelow("Name")->Get<Text>()->GetText() == name)
        return *row;
    // Throwing ends the test with the missing name, where a null row would crash at the first use.
    throw std::runtime_error("no row " + name);
  }
  static Vec2 MiddleOf(Object& element) {
    return element.Get<RectTransform>()->ScreenBounds().Center();
  }
  // Press, move and release each get a step of their own, so the interface sees a frame in which
  // the item is under way.
  void Drag(Object& from, Vec2 to) {
    Input& input = Input::Get();
    input.MoveMouse(MiddleOf(from));
    input.Press(Key::Mouse0);
    Step();
    input.MoveMouse(to);
    Step();
    input.Release(Key::Mouse0);
    Step();
  }
  void Tap(int key) {
    Input::Get().Press(key);
    Step();
    Input::Get().Release(key);
    Step();
  }
  // A point away from the bar: a slot's item dropped here leaves the bar.
  static constexpr Vec2 sea{700, 600};
};

}  // namespace

TEST_F(HotbarTest, HoldsWhatThePlayerDragsThere) {
  Give([](PlayerInventory& bag) {
    bag.AddAmmo("ammo_hollow", 500);
    bag.AddHarpoon("harpoon_iron", 20);
    bag.AddAmmo("speed_stone", 3);
  });
  // Ammunition and harpoons came onto the bar by themselves; the speed stone has to be dragged
  // there.
  EXPECT_EQ(Bar(), "[ammo_hollow] harpoon_iron");

  Click("kutibosh1");
  Drag(Row("Speed Stone"), MiddleOf(Element(Slot(3))));
  EXPECT_EQ(Bar(), "[ammo_hollow] harpoon_iron speed_stone");
  Tap('3');
  StepFor(1);
  EXPECT_TRUE(Own<SpeedBoostAbility>().isBoostActive);
  const auto clock = [&](int slot) {
    return Element(Slot(slot)).FindBelow("Clock")->Get<Image>()->fill;
  };
  // The clock runs for 8 s: one second after use (8 - 1) / 8 is left, after the next second 6 / 8.
  // The tolerance of 0.02 is 0.16 s, room for the single steps that Tap and Drag take.
  EXPECT_NEAR(clock(3), 7 / 8.f, 0.02f);

  Drag(Element(Slot(3)), MiddleOf(Element(Slot(5))));
  StepFor(1);
  EXPECT_EQ(Bar(), "[ammo_hollow] harpoon_iron   speed_stone");
  EXPECT_EQ(clock(3), 0);
  EXPECT_NEAR(clock(5), 6 / 8.f, 0.02f);
  // Dropping on a filled slot swaps the two items, so the speed stone goes to slot 1.
  Drag(Element(Slot(1)), MiddleOf(Element(Slot(5))));  // the mark goes with its item
  EXPECT_EQ(Bar(), "speed_stone harpoon_iron   [ammo_hollow]");
  Drag(Element(Slot(1)), sea);
  EXPECT_EQ(Bar(), " harpoon_iron   [ammo_hollow]");

  Click("kutibosh");
  Drag(Row("Hollow ammunition"), MiddleOf(Element(Slot(9))));  // an item is there once
  EXPECT_EQ(Bar(), " harpoon_iron       [ammo_hollow]");
  // The settings count slots from 0, so slot 9 is kept under 8.
  EXPECT_EQ(player.settings.GetString("ammo_hotbar_8"), "ammo_hollow");

  Give([](PlayerInventory& bag) { bag.AddPirates(5); });
  Click("Crew");
  StepFor(0.1);
  Drag(Element("CrewMenu").GetBelow<ItemDrag>()->GetObject(), MiddleOf(Element(Slot(8))));
  EXPECT_EQ(Bar(), " harpoon_iron       [ammo_hollow]") << "a pirate works elsewhere";
}

TEST_F(HotbarTest, ItsKeysRestWhileThePlayerTypesOrIsDead) {
  Give([](PlayerInventory& bag) {
    bag.AddAmmo("ammo_hollow", 500);
    bag.AddHarpoon("harpoon_iron", 20);
  });
  // The keypad chooses slots just as the upper digits do; this is slot 2.
  Tap(Key::Keypad0 + 2);
  EXPECT_EQ(Bar(), "ammo_hollow [harpoon_iron]");
  player.Instantiate(*player.Template("input"), &Element("HudCanvas")).name = "Chat";
  Click("Chat");
  Tap('1');
  EXPECT_EQ(Bar(), "ammo_hollow [harpoon_iron]");
  // Takes the focus from the input field, so that the next tap tests death alone.
  Ui::Get().Select(nullptr);
  Say(PlayerDeathMessage{"Bart"});
  Tap('1');
  EXPECT_EQ(Bar(), "ammo_hollow [harpoon_iron]");
  Say(RespawnResponseMessage{true, ""});
  Tap('1');
  EXPECT_EQ(Bar(), "[ammo_hollow] harpoon_iron");
}

TEST_F(HotbarTest, ShowsHowManyThereAre) {
  // The amounts add up: 999, then 999 + 999,000 = 999,999, then one more makes a million, where
  // the endless sign takes the place of the number.
  struct {
    int more;
    const char* text;
    bool isEndless;
  } steps[] = {{999, "999", false}, {999'000, "999,999", false}, {1, "", true}};
  for (auto& [more, text, isEndless] : steps) {
    Give([&](PlayerInventory& bag) { bag.AddAmmo("ammo_flares", more); });
    Object& slot = Element(Slot(1));
    EXPECT_EQ(slot.FindBelow("Count")->Get<Text>()->GetText(), text);
    EXPECT_EQ(slot.FindBelow("Endless")->Get<Image>()->IsEnabled(), isEndless);
  }
}

TEST_F(HotbarTest, AWeaponKeepsToWhatThereIs) {
  // A box without anything to use is made transparent and not switched off, so its alpha tells
  // whether it shows.
  const auto isThere = [&](const char* box) { return Element(box).Get<CanvasGroup>()->alpha > 0; };
  EXPECT_FALSE(isThere("kutibosh"));
  Give([](PlayerInventory& bag) {
    bag.AddAmmo("ammo_explosive", 100);
    bag.AddAmmo("ammo_flares", 100);
  });
  EXPECT_TRUE(isThere("kutibosh"));
  EXPECT_FALSE(isThere("kutibosh2"));
  EXPECT_EQ(Own<AmmoSelectionUI>().Chosen(), "ammo_explosive");

  Click("kutibosh");
  Input::Get().Click(MiddleOf(Row("Flares ammunition")));
  Step();
  EXPECT_FALSE(IsShown("ItemPopup"));
  EXPECT_EQ(Own<AmmoSelectionUI>().Chosen(), "ammo_flares");
  EXPECT_EQ(Bar(), "[ammo_explosive]") << "the list leaves the bar alone";
  // A hundred explosive ones are still there, yet the weapon doesn't turn to them by itself.
  Give([](PlayerInventory& bag) { bag.ConsumeAmmo("ammo_flares", 100); });
  EXPECT_EQ(Own<AmmoSelectionUI>().Chosen(), "") << "the player chooses anew";
}

TEST_F(HotbarTest, EquipmentIsSwitchedOnWhileThereIsSome) {
  Give([](PlayerInventory& bag) { bag.AddEquipment("equip_gunpowder", 2); });
  const auto press = [&](const char* name) {
    Input::Get().Click(MiddleOf(Row(name)));
    StepFor(0.3);
    // The row is looked up again after the wait, so the answer doesn't hang on an object found
    // before the click.
    return Row(name).FindBelow("State")->Get<Text>()->GetText();
  };
  Click("equipment");
  EXPECT_EQ(press("Black Gunpowder"), "ACTIVE");
  EXPECT_EQ(press("Black Gunpowder"), "OFF");
  // No armour was given, so the click can't switch it on.
  EXPECT_EQ(press("Agwe's Armor"), "OFF");
  Drag(Row("Agwe's Armor"), MiddleOf(Element(Slot(4))));
  EXPECT_EQ(Bar(), "") << "there is none to drag";
}

TEST_F(HotbarTest, AnActionButtonFeelsThePointerInItsWholeFrame) {
  // One of each, because a weapon's box is hidden while there is nothing for it.
  Give([](PlayerInventory& bag) {
    bag.AddAmmo("ammo_hollow", 1);
    bag.AddHarpoon("harpoon_iron", 1);
  });
  // In the order of the frames: the button at index i belongs in the frame "Slot i + 1".
  const char* const buttons[] = {"kutibosh",  "kutibosh2", "kutibosh1", "equipment",
                                 "kanongati", "kanongjun", "riparimi",  "capture"};
  for (int i = 0; i < 8; ++i) {
    const Rect frame = Element(Concat("Slot ", i + 1)).Get<RectTransform>()->ScreenBounds();
    // Nine points for each frame, 5% from its edges and in the middle. The foremost thing hit may
    // be a picture or text within the button, so the button is searched upwards from it.
    for (const float x : {0.05f, 0.5f, 0.95f})
      for (const float y : {0.05f, 0.5f, 0.95f})
        EXPECT_EQ(Ui::Get().HitsAt(frame.At({x, y})).front()->GetAbove<Button>(),
                  Element(buttons[i]).Get<Button>())
            << buttons[i] << " at " << x << ", " << y;
  }
}

TEST_F(HotbarTest, TheListStaysOpenIfThereIsNothingToUse) {
  Click("equipment");
  // The order matters: without a ticket the click must leave the list open, and the second round
  // clicks in that same list.
  for (int tickets : {0, 1}) {
    Give([=](PlayerInventory& bag) { bag.AddEquipment("equip_tropical_ticket", tickets); });
    Input::Get().Click(MiddleOf(Row("Tropical Map Ticket")));
    Step();
    EXPECT_EQ(IsShown("ItemPopup"), tickets == 0);
  }
}

TEST_F(HotbarTest, TipsHideNoButtonOfAFight) {
  const Rect bar = Element("menuja").Get<RectTransform>()->ScreenBounds();
  Object& tip = *Element("Tooltips").Child("Panel");
  for (const char* button : {"kanongati", "kutibosh1"}) {
    Input::Get().MoveMouse(MiddleOf(Element(button)));
    StepFor(0.1);
    ASSERT_TRUE(tip.IsActive());
    // Heights grow upwards, so the lower edge of the tip must not be below the upper edge of the
    // bar.
    EXPECT_GE(tip.Get<RectTransform>()->ScreenBounds().y, bar.Max().y) << button;
  }
  Click("kutibosh1");
  StepFor(0.1);
  EXPECT_FALSE(tip.IsActive()) << "its place is the list's";
}

TEST_F(HotbarTest, TheNextShipFindsItAsTheLastOneLeftIt) {
  const auto give = [](PlayerInventory& bag) {
    bag.AddAmmo("ammo_hollow", 500);
    bag.AddAmmo("speed_stone", 10);
  };
  Give(give);
  Click("kutibosh1");
  Drag(Row("Speed Stone"), MiddleOf(Element(Slot(3))));
  // Drag left the pointer on slot 3, so this press takes hold of the speed stone there.
  Input::Get().Press(Key::Mouse0);  // he still drags when the connection ends
  Input::Get().MoveMouse(sea);
  Step();
  EXPECT_TRUE(player.FindActive("DraggedItem"));
  StopServer();
  StepFor(1);
  EXPECT_FALSE(player.FindActive("DraggedItem"));
  EXPECT_FALSE(IsShown("ItemPopup"));
  EXPECT_EQ(Bar(), "");
  // Only now, so that the end of the connection and not the release has ended the drag. The input
  // is shared, and a button left down would reach the next test.
  Input::Get().Release(Key::Mouse0);

  StartServer();
  // The new server may listen on another port, so the client must learn it before it enters.
  player.FindFirst<NetworkManager>()->port = port;
  Click("Btn_Close");
  EnterWorld();
  // The new server knows nothing of the old goods. They are given again, while the places on the
  // bar come from what the client kept: the speed stone is back in slot 3.
  Give(give);
  EXPECT_EQ(Bar(), "[ammo_hollow]  speed_stone");
  EXPECT_EQ(player.FindAll<AmmoHotbar>().size(), 1u);
}
