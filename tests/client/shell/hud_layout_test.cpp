/*
 * Checks that the HUD can be arranged and stays usable on different screens, at different scales,
 * and on a phone. The fixtures enter the world in a Harbour, change the screen, scale or groups,
 * and step before any place is read. Drags go through the real pointer or finger while the editor
 * is open; other tests move the groups directly. Places are compared in pixels with y growing
 * downwards, and what the player arranged is kept in the settings, which the tests also read.
 */
#include "../harbour.h"
#include "client/hud/menu_bar.h"
#include "client/kit/window.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/player_death_ui_manager.h"
#include "client/shell/side_menu_toggle.h"
#include "client/shell/ui_configurator.h"
#include "client/shell/ui_input_cursor_manager.h"
#include "client/shell/ui_scale_manager.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui.h"
#include "social/chat_ui.h"

namespace {

// A player at sea who arranges his HUD, on a screen of 1920 x 1080 pixels unless told otherwise.
class HudLayout : public testing::Test {
 protected:
  explicit HudLayout(bool byTouch = false) : harbour("", byTouch) { harbour.EnterWorld(); }

  void SetScreen(int width, int height, Rect safe = {}) {
    Stage::Get().Open(Screen::InMemory(width, height));
    // A safe area with a width makes the device a phone; without one it is a desktop.
    Input::Get().SetMobile(safe.width > 0, safe);
    StepTwice();
  }
  // SetScreen, Open and Drag end with this, so that places are read after the layout has had two
  // steps to follow.
  void StepTwice() {
    harbour.Step();
    harbour.Step();
  }
  void Open() {
    UIConfigurator::Open();
    StepTwice();
  }
  // Press and release each get their own step, so that neither is missed.
  void PressKey(int key) {
    Input::Get().Press(key);
    harbour.Step();
    Input::Get().Release(key);
    harbour.Step();
  }
  // The configurator's own list, not a copy: turning or moving a group here changes the real HUD.
  std::vector<HudGroup>& Groups() { return harbour.player.FindFirst<UIConfigurator>()->groups; }
  // The name must be the display name of an existing group, as the result of the search is used
  // directly.
  HudGroup& Group(const std::string& name) {
    return *std::ranges::find(Groups(), name, &HudGroup::displayName);
  }
  void Drag(HudGroup& group, Vec2 to, bool byFinger = false) {
    const Rect bounds = group.ScreenBounds();
    Input& input = Input::Get();
    // Grips the group 12 pixels inside its upper left corner and moves by the distance from its
    // middle to the target, so the middle ends at the target. A group of 200 x 100 around (500,
    // 500) is gripped at (412, 462); for a target of (700, 300) the pointer goes to (612, 262).
    const Vec2 from = bounds.Min() + Vec2{12, 12}, end = from + to - bounds.Center();
    // A finger has no place before it touches, so only the mouse is moved there first.
    if (!byFinger) input.MoveMouse(from);
    byFinger ? input.TouchDown(1, from) : input.Press(Key::Mouse0);
    harbour.Step();
    byFinger ? input.TouchMove(1, end) : input.MoveMouse(end);
    harbour.Step();
    byFinger ? input.TouchUp(1, end) : input.Release(Key::Mouse0);
    StepTwice();
  }
  // Where groups may stand: the safe area without the strip of the menu bar at the bottom.
  static Rect Room() {
    const Vec2 screen = Input::Get().ScreenSize();
    const float below = screen.y - MenuBar::Height();
    return Input::Get().SafeArea().Intersection({0, 0, screen.x, below});
  }
  void ExpectAllWhole(const std::string& when) {
    const Rect room = Room();
    for (HudGroup& group : Groups()) {
      if (group.Parts().empty()) continue;
      // A group is whole if cutting it to the room takes nothing away from its width or height.
      const Rect bounds = group.ScreenBounds(), inside = bounds.Intersection(room);
      EXPECT_NEAR(inside.width, bounds.width, 0.1f) << group.displayName << ' ' << when;
      EXPECT_NEAR(inside.height, bounds.height, 0.1f) << group.displayName << ' ' << when;
    }
  }
  std::map<std::string, Rect> Places() {
    std::map<std::string, Rect> places;
    for (HudGroup& group : Groups())
      if (!group.Parts().empty())
        places[group.displayName] = group.Parts().front().element->ScreenBounds();
    return places;
  }

  Harbour harbour;
};

// The same on a phone, of 20 to 9, with notches.
class PhoneLayout : public HudLayout {
 protected:
  // The notches take 50 pixels on either side: 50 + 1100 + 50 = 1200.
  PhoneLayout() : HudLayout(true) { SetScreen(1200, 540, {50, 0, 1100, 540}); }

  void SetScale(float scale) {
    GameKeybinds::Get().UIScale = scale;
    // Changing the number alone is not enough; it has to be applied.
    UIScaleManager::ApplyScale();
    StepTwice();
  }
  Rect PlaceOf(const char* name) {
    return harbour.Element(name).Get<RectTransform>()->ScreenBounds();
  }
};

}  // namespace

TEST_F(HudLayout, EveryGroupStaysWholeWhereverItIsPushedAndWhateverTheScreen) {
  // A small screen leaves little room, and the bars turned upright need more of its height.
  SetScreen(640, 270);
  Open();
  for (const char* name : {"Menu Bar", "Menu Bar 2", "Zoom Slider"}) Group(name).Turn();
  // Far beyond each corner and each side; 320 and 135 are the middle of the screen's width and
  // height.
  for (Vec2 to : {Vec2{-900, -900},
                  {320, -900},
                  {4000, -900},
                  {4000, 135},
                  {4000, 3000},
                  {320, 3000},
                  {-900, 3000},
                  {-900, 135}}) {
    for (HudGroup& group : Groups())
      if (!group.Parts().empty()) group.MoveBy(to - group.ScreenBounds().Center());
    StepTwice();
    ExpectAllWhole(Concat("pushed to ", to.x, ", ", to.y));
  }
  PressKey(Key::Escape);
  EXPECT_FALSE(UIConfigurator::IsActive());
  // The groups keep the places they were pushed to, which now lie partly outside and have to be
  // brought back in.
  SetScreen(320, 180);
  ExpectAllWhole("on a smaller screen");
  SetScreen(500, 225, {25, 0, 450, 225});
  ExpectAllWhole("on a smaller screen, a phone's");
  GameKeybinds::Get().UIScale = 1.5f;
  UIScaleManager::ApplyScale();
  StepTwice();
  ExpectAllWhole("drawn larger");
}

TEST_F(HudLayout, WhatThePlayerDragsStaysThereAndTheOthersCloseUp) {
  Open();
  EXPECT_TRUE(harbour.IsShown("igjuaj")) << "hidden groups are there to be arranged";
  // Taken after the editor has opened, because that shows the hidden groups as well.
  const auto before = Places();
  Drag(Group("HP / Status Bar"), {960, 200});
  Drag(Group("Defend Info"), {700, 500}, true);
  const auto after = Places();
  EXPECT_NEAR(Group("Defend Info").ScreenBounds().Center().x, 700, 1);
  EXPECT_NEAR(after.at("HP / Status Bar").Center().x, 960, 1);
  // The bar that stood next to the moved one takes over its height on the screen, while the
  // minimap stays.
  EXPECT_FLOAT_EQ(after.at("Exp / Target Bar").y, before.at("HP / Status Bar").y);
  EXPECT_EQ(after.at("Mini Map"), before.at("Mini Map"));
  // Six rows have five gaps of 57 pixels, 285 in all, and keep them when the group is moved.
  EXPECT_NEAR(harbour.Element("megjuan").Get<RectTransform>()->ScreenPosition().y -
                  harbour.Element("megjuan5").Get<RectTransform>()->ScreenPosition().y,
              5 * 57, 0.1f)
      << "the six rows move as one";
  Group("Menu Bar 2").Turn();
  PressKey(Key::Return);
  EXPECT_FALSE(UIConfigurator::IsActive());
  EXPECT_FALSE(harbour.IsShown("igjuaj"));

  // After a restart.
  Harbour next;
  // The settings must be there before the world is entered, as a restarted game would find them.
  next.player.settings = harbour.player.settings;
  next.EnterWorld();
  next.Step();
  next.Step();
  for (const char* name : {"Hp", "menuja2", "myllmenu2", "megjuan3"}) {
    const Rect now = next.Element(name).Get<RectTransform>()->ScreenBounds();
    const Rect then = harbour.Element(name).Get<RectTransform>()->ScreenBounds();
    // Comparing both corners covers the size as well as the place, and so the bar that was turned.
    EXPECT_LT(Distance(now.Min(), then.Min()) + Distance(now.Max(), then.Max()), 0.1f) << name;
  }
  UIConfigurator::ResetAllSavedPositions();
  next.Step();
  next.Step();
  // Wider than 600 pixels means that the bar lies flat again.
  EXPECT_GT(next.Element("menuja2").Get<RectTransform>()->ScreenBounds().width, 600);
  EXPECT_EQ(next.player.settings.GetInt("uicfg_hp_set"), 0);
}

TEST_F(HudLayout, TheEditorsWindowKeepsItsWayOutOnTheScreen) {
  Open();
  auto& window = *harbour.Element("LayoutEditor").Child("Panel")->Get<RectTransform>();
  const Rect screen = Input::Get().SafeArea();
  for (Vec2 to : {Vec2{-900, 540}, {2800, 540}, {960, -900}, {960, 2000}}) {
    window.SetScreenPosition(to);
    StepTwice();
    const Rect done = window.GetObject().Child("Done")->Get<RectTransform>()->ScreenBounds();
    // Only the button that ends the editing has to be whole; the rest of the window may leave the
    // screen.
    EXPECT_NEAR(done.Intersection(screen).width, done.width, 0.1f) << to.x << ", " << to.y;
    EXPECT_NEAR(done.Intersection(screen).height, done.height, 0.1f) << to.x << ", " << to.y;
  }
}

TEST_F(HudLayout, ABarStandsUprightAndItsPicturesToo) {
  // Notes the middles of both ends and of some slots, to be compared after the bar has been turned
  // and reset.
  const auto places = [&] {
    std::vector<Vec2> found;
    for (const char* name : {"menuja", "myllmenu", "kanongati", "riparimi", "equipment"})
      found.push_back(harbour.Element(name).Get<RectTransform>()->ScreenBounds().Center());
    return found;
  };
  const auto lying = places();
  Group("Menu Bar").Turn();
  StepTwice();
  const Rect bar = harbour.Element("menuja").Get<RectTransform>()->ScreenBounds();
  EXPECT_NEAR(bar.height, 320, 0.1f);
  for (const char* name : {"kanongati", "equipment"}) {
    const auto& slot = *harbour.Element(name).Get<RectTransform>();
    EXPECT_TRUE(bar.Contains(slot.ScreenBounds().Center())) << name;
    // The bar turns, but the pictures in it do not turn with it.
    EXPECT_NEAR(harbour.Element(name).Rotation(), 0, 0.01f) << name;
  }
  Group("Menu Bar").Reset();
  StepTwice();
  const auto again = places();
  for (size_t i = 0; i < lying.size(); ++i) EXPECT_LT(Distance(lying[i], again[i]), 0.1f) << i;
}

TEST_F(HudLayout, TheActionButtonsStandBesideAnUprightHotbar) {
  Group("Menu Bar 2").Turn();
  // 2000 pixels are more than the screen is wide, so the hotbar ends at the right edge, where the
  // action buttons need another place.
  Group("Menu Bar 2").MoveBy({2000, 0});
  StepTwice();
  const Rect buttons = Group("Menu Bar").ScreenBounds();
  EXPECT_FALSE(buttons.Overlaps(Group("Menu Bar 2").ScreenBounds()));
  EXPECT_FALSE(buttons.Overlaps(Group("Mini Map").ScreenBounds()));
  // They move up to the top edge, less than 10 pixels from it, and remain on the screen.
  EXPECT_TRUE(buttons.x > 0 && buttons.y > 0 && buttons.y < 10);
}

TEST_F(HudLayout, TheEditorAloneFeelsThePointerAndEndsWithTheConnection) {
  auto& hotbar = *harbour.player.FindFirst<SideMenuToggle2>();
  const bool isOpen = hotbar.IsOpen();
  Open();
  harbour.Click("myllmenu2");
  // The click lands on the hotbar's toggle, yet the editor keeps it from opening or closing
  // anything.
  EXPECT_EQ(hotbar.IsOpen(), isOpen);
  const Vec2 sea{960, 150};
  Input::Get().MoveMouse(sea);
  harbour.Step();
  // Even above open sea the pointer counts as being on the interface, so that arranging the HUD
  // gives no orders to the ship.
  EXPECT_TRUE(Ui::Get().IsPointerOver());
  harbour.StopServer();
  harbour.StepFor(1);
  EXPECT_FALSE(UIConfigurator::IsActive());
}

TEST_F(HudLayout, TheScaleCountsFromTheOriginalSizeAndKeepsWindowsWhole) {
  const auto scaleOf = [&](const char* name) {
    return harbour.Element(name).GetAbove<Canvas>()->PixelsPerUnit();
  };
  const float hud = scaleOf("menuja"), bar = scaleOf("Marketi"), log = scaleOf("QuestTrackerPanel");
  // 1.25 comes twice to show that scales don't multiply: the second time must give 1.25 again, not
  // 1.5625. 0.2 and 2 are held at the limits of 0.5 and 1.5, and 1 leads back to the start.
  for (float wanted : {1.25f, 1.25f, 0.2f, 2.f, 1.f}) {
    GameKeybinds::Get().UIScale = wanted;
    UIScaleManager::ApplyScale();
    EXPECT_FLOAT_EQ(scaleOf("menuja") / hud, std::clamp(wanted, 0.5f, 1.5f));
    // The menu bar and the quest log keep their size here, whatever the scale of the HUD.
    EXPECT_FLOAT_EQ(scaleOf("Marketi"), bar);
    EXPECT_FLOAT_EQ(scaleOf("QuestTrackerPanel"), log);
    harbour.player.ForEach<Window>(
        [](Window& window) {
          for (Object* part : window.GetObject().Children()) {
            const RectFrame frame = RectFrame::Of(*part);
            // The size in pixels after all scaling, with a tenth of a pixel allowed for rounding.
            const Vec2 size = frame.toScreen.BoxAround(frame.box).Size();
            EXPECT_TRUE(size.x < 1920.1f && size.y < 1080.1f) << part->name << " at " << size.y;
          }
        },
        true);
  }
}

TEST_F(PhoneLayout, WindowsLeaveTheMenuBarFreeAndTheJoystickGivesWayToThem) {
  // Each round has to close what it opened, as the second begins where the first ends.
  for (float scale : {1.f, 1.5f}) {
    SetScale(scale);
    // On a phone the menu bar does follow the scale: 30 pixels become 45 at 1.5.
    EXPECT_FLOAT_EQ(PlaceOf("settings").height, 30 * scale);
    harbour.player.FindFirst<ChatUI>()->ToggleChat();
    StepTwice();
    EXPECT_TRUE(harbour.IsShown("MobileJoystickBase"));
    EXPECT_FALSE(PlaceOf("MobileJoystickBase").Overlaps(PlaceOf("ChatHistory")));
    EXPECT_FALSE(PlaceOf("MobileJoystickBase").Overlaps(PlaceOf("Entry")));
    harbour.player.FindFirst<ChatUI>()->ToggleChat();
    for (const char* name : {"HallOfFamePanel", "ShopRoot"}) {
      auto& window = *harbour.Element(name).Get<Window>();
      window.Open();
      StepTwice();
      // The window's lower edge may reach the top of the menu bar but not cover it.
      EXPECT_LE(PlaceOf(name).Max().y, PlaceOf("settings").y + 0.5f) << name;
      window.Close();
    }
    // Puts this window where the joystick is. It must hide while the window is open and return
    // afterwards.
    harbour.Element("LookbookPanel").Get<RectTransform>()->SetScreenPosition({300, 200});
    harbour.Element("LookbookPanel").Get<Window>()->Open();
    StepTwice();
    EXPECT_FALSE(harbour.IsShown("MobileJoystickBase"));
    harbour.Element("LookbookPanel").Get<Window>()->Close();
    StepTwice();
    EXPECT_TRUE(harbour.IsShown("MobileJoystickBase"));
  }
}

TEST_F(PhoneLayout, WhatIsUnderTheFingerMovesButNotOntoTheJoystick) {
  Open();
  const auto before = Places();
  Drag(Group("HP / Status Bar"), {700, 300}, true);
  EXPECT_NEAR(PlaceOf("Hp").Center().x, 700, 1);
  // The neighbour may close up vertically, but must not be pulled sideways.
  EXPECT_EQ(PlaceOf("Exp").x, before.at("Exp / Target Bar").x);

  const Rect joystick = PlaceOf("MobileJoystickBase");
  for (const char* name : {"HP / Status Bar", "Mini Map", "Menu Bar 2"}) {
    // Aims at the very middle of the joystick; the group has to end beside it.
    Drag(Group(name), joystick.Center(), true);
    EXPECT_FALSE(Group(name).ScreenBounds().Overlaps(joystick)) << name;
  }
  ExpectAllWhole("beside the joystick");

  // Gripped at its middle, so the middle follows the finger exactly.
  const Vec2 from = PlaceOf("Exp").Center();
  Input::Get().TouchDown(1, from);
  harbour.Step();
  Input::Get().TouchMove(1, {600, 100});
  harbour.Step();
  // The finger is still down when the editor closes. The drag ends there and its place is saved,
  // so the later move to (900, 400) must change nothing.
  PressKey(Key::Escape);
  EXPECT_FALSE(UIConfigurator::IsActive());
  EXPECT_EQ(harbour.player.settings.GetInt("uicfg_exp_set"), 1);
  Input::Get().TouchMove(1, {900, 400});
  StepTwice();
  EXPECT_LT(Distance(PlaceOf("Exp").Center(), {600, 100}), 1);
}

TEST_F(HudLayout, TheHotbarsToggleRestsWhileThePlayerIsDead) {
  auto& hotbar = *harbour.player.FindFirst<SideMenuToggle2>();
  const bool wasOpen = hotbar.IsOpen();
  // Clicks the button directly, without the pointer, so nothing lying above it can swallow the
  // press.
  const auto press = [&] { harbour.Element("myllmenu2").Get<Button>()->Click(); };
  press();
  EXPECT_EQ(hotbar.IsOpen(), !wasOpen);
  EXPECT_EQ(harbour.IsShown("menuja2"), !wasOpen);
  harbour.player.FindFirst<PlayerDeathUIManager>()->ForceDeathState();
  press();
  EXPECT_EQ(hotbar.IsOpen(), !wasOpen);
  // The saved state must not change either, or the hotbar would come back differently after a
  // restart.
  EXPECT_EQ(harbour.player.settings.GetInt("menuja2_open"), !wasOpen);
}

TEST_F(HudLayout, ThePointerShowsWhatAClickWouldDo) {
  using Shape = UIInputCursorManager::Shape;
  // Leaves the pointer at that place, so the checks of IsPointerOver that follow refer to it.
  const auto shapeOver = [&](Vec2 place) {
    Input::Get().MoveMouse(place);
    StepTwice();
    return harbour.player.FindFirst<UIInputCursorManager>()->Shown();
  };
  const auto bounds = [&](const char* name) {
    return harbour.Element(name).Get<RectTransform>()->ScreenBounds();
  };
  // One pixel inside the minimap's box, but where its picture is clear.
  const Vec2 corner = bounds("MiniMapUi").Min() + Vec2{1, 1};
  EXPECT_EQ(shapeOver(bounds("Marketi").Center()), Shape::Hand);
  EXPECT_EQ(shapeOver(corner), Shape::Arrow);
  EXPECT_FALSE(Ui::Get().IsPointerOver()) << "the clear corner of a picture belongs to the sea";
  EXPECT_EQ(shapeOver(bounds("MapName").Center()), Shape::Arrow);
  // The arrow appears over the sea and over plain text alike; only this tells that a click would
  // stay with the interface.
  EXPECT_TRUE(Ui::Get().IsPointerOver());
  harbour.Element("ShopRoot").GetBelow<Window>(true)->Open();
  StepTwice();
  EXPECT_EQ(shapeOver(bounds("QtyInput").Center()), Shape::Beam);
  PressKey(Key::Escape);
  // Once the input field is gone, the text cursor must not linger.
  EXPECT_NE(shapeOver({960, 300}), Shape::Beam);
}
