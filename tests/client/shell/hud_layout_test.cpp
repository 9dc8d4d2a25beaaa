#include "../harbour.h"
#include "client/kit/window.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/side_menu_toggle.h"
#include "client/shell/ui_configurator.h"
#include "client/shell/ui_scale_manager.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui.h"

namespace {

// A player at sea who arranges his HUD.
class HudLayout : public testing::Test {
 protected:
  HudLayout() { harbour.EnterWorld(); }

  void SetScreen(int width, int height, Rect safe = {}) {
    Stage::Get().Open(Screen::InMemory(width, height));
    Input::Get().SetMobile(safe.width > 0, safe);
    StepTwice();
  }
  void StepTwice() {
    harbour.Step();
    harbour.Step();
  }
  void Open() {
    UIConfigurator::Open();
    StepTwice();
  }
  void PressKey(int key) {
    Input::Get().Press(key);
    harbour.Step();
    Input::Get().Release(key);
    harbour.Step();
  }
  std::vector<HudGroup>& Groups() { return harbour.player.FindFirst<UIConfigurator>()->groups; }
  HudGroup& Group(const std::string& name) {
    return *std::ranges::find(Groups(), name, &HudGroup::displayName);
  }
  // By mouse, from where only this group lies.
  void Drag(HudGroup& group, Vec2 to) {
    const Rect bounds = group.ScreenBounds();
    Input& input = Input::Get();
    const Vec2 from = bounds.Min() + Vec2{12, 12};
    input.MoveMouse(from);
    input.Press(Key::Mouse0);
    harbour.Step();
    input.MoveMouse(from + to - bounds.Center());
    harbour.Step();
    input.Release(Key::Mouse0);
    StepTwice();
  }
  static Rect Room() {
    const Vec2 screen = Input::Get().ScreenSize();
    const float below = screen.y * (1 - ViewportFrameController::menuBarHeight);
    return Input::Get().SafeArea().Intersection({0, 0, screen.x, below});
  }
  void ExpectAllWhole(const std::string& when) {
    const Rect room = Room();
    for (HudGroup& group : Groups()) {
      if (group.Parts().empty()) continue;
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

}  // namespace

TEST_F(HudLayout, EveryGroupStaysWholeWhereverItIsPushedAndWhateverTheScreen) {
  SetScreen(1280, 540);
  Open();
  for (const char* name : {"Menu Bar", "Menu Bar 2", "Zoom Slider"}) Group(name).Turn();
  for (Vec2 to : {Vec2{-900, -900},
                  {1280, -900},
                  {4000, -900},
                  {4000, 540},
                  {4000, 3000},
                  {1280, 3000},
                  {-900, 3000},
                  {-900, 540}}) {
    for (HudGroup& group : Groups()) {
      if (group.Parts().empty()) continue;
      group.MoveBy(to - group.ScreenBounds().Center());
      harbour.Step();
      group.Save();
    }
    ExpectAllWhole(Concat("pushed to ", to.x, ", ", to.y));
  }
  PressKey(Key::Escape);
  EXPECT_FALSE(UIConfigurator::IsActive());
  SetScreen(800, 450);
  ExpectAllWhole("in a smaller window");
  GameKeybinds::Get().UIScale = 1.5f;
  UIScaleManager::ApplyScale();
  StepTwice();
  ExpectAllWhole("drawn larger");
  SetScreen(1200, 540, {50, 0, 1100, 540});
  ExpectAllWhole("on a phone");
}

TEST_F(HudLayout, WhatThePlayerDragsStaysThereAndTheOthersCloseUp) {
  SetScreen(1920, 1080);
  Open();
  EXPECT_TRUE(harbour.IsShown("igjuaj")) << "hidden groups are there to be arranged";
  const auto before = Places();
  Drag(Group("HP / Status Bar"), {960, 200});
  Drag(Group("Defend Info"), {700, 500});
  const auto after = Places();
  EXPECT_NEAR(after.at("HP / Status Bar").Center().x, 960, 1);
  EXPECT_FLOAT_EQ(after.at("Exp / Target Bar").y, before.at("HP / Status Bar").y);
  EXPECT_EQ(after.at("Mini Map"), before.at("Mini Map"));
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
  next.player.settings = harbour.player.settings;
  next.EnterWorld();
  Stage::Get().Open(Screen::InMemory(1920, 1080));
  next.Step();
  next.Step();
  for (const char* name : {"Hp", "menuja2", "myllmenu2", "megjuan3"}) {
    const Rect now = next.Element(name).Get<RectTransform>()->ScreenBounds();
    const Rect then = harbour.Element(name).Get<RectTransform>()->ScreenBounds();
    EXPECT_LT(Distance(now.Min(), then.Min()) + Distance(now.Max(), then.Max()), 0.1f) << name;
  }
  UIConfigurator::ResetAllSavedPositions();
  next.Step();
  next.Step();
  EXPECT_GT(next.Element("menuja2").Get<RectTransform>()->ScreenBounds().width, 600);
  EXPECT_EQ(next.player.settings.GetInt("uicfg_hp_set"), 0);
}

TEST_F(HudLayout, ABarStandsUprightAndItsPicturesToo) {
  SetScreen(1920, 1080);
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
    EXPECT_NEAR(harbour.Element(name).Rotation(), 0, 0.01f) << name;
  }
  Group("Menu Bar").Reset();
  StepTwice();
  const auto again = places();
  for (size_t i = 0; i < lying.size(); ++i) EXPECT_LT(Distance(lying[i], again[i]), 0.1f) << i;
}

TEST_F(HudLayout, TheEditorAloneFeelsThePointerAndEndsWithTheConnection) {
  SetScreen(1920, 1080);
  auto& hotbar = *harbour.player.FindFirst<SideMenuToggle2>();
  const bool isOpen = hotbar.IsOpen();
  Open();
  harbour.Click("myllmenu2");
  EXPECT_EQ(hotbar.IsOpen(), isOpen);
  const Vec2 sea{960, 150};
  Input::Get().MoveMouse(sea);
  harbour.Step();
  EXPECT_TRUE(Ui::Get().IsPointerOver());
  harbour.StopServer();
  harbour.StepFor(1);
  EXPECT_FALSE(UIConfigurator::IsActive());
}

TEST_F(HudLayout, TheScaleCountsFromTheOriginalSizeAndKeepsWindowsWhole) {
  SetScreen(1280, 720);
  const auto scaleOf = [&](const char* name) {
    return harbour.Element(name).GetAbove<Canvas>()->PixelsPerUnit();
  };
  const float hud = scaleOf("menuja"), bar = scaleOf("Marketi"), log = scaleOf("QuestTrackerPanel");
  for (float wanted : {1.25f, 1.25f, 0.2f, 2.f, 1.f}) {
    GameKeybinds::Get().UIScale = wanted;
    UIScaleManager::ApplyScale();
    EXPECT_FLOAT_EQ(scaleOf("menuja") / hud, std::clamp(wanted, 0.5f, 1.5f));
    EXPECT_FLOAT_EQ(scaleOf("Marketi"), bar);
    EXPECT_FLOAT_EQ(scaleOf("QuestTrackerPanel"), log);
    harbour.player.ForEach<Window>(
        [](Window& window) {
          for (Object* part : window.GetObject().Children()) {
            const RectFrame frame = RectFrame::Of(*part);
            const Vec2 size = frame.toScreen.BoxAround(frame.box).Size();
            EXPECT_TRUE(size.x < 1280.1f && size.y < 720.1f) << part->name << " at " << size.y;
          }
        },
        true);
  }
}
