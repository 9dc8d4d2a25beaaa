/*
 * Lays out a menu bar on screens held in memory and checks where its buttons end up. Bar builds
 * the canvas and five plain elements, one world step runs the layout, and PlaceOf gives the result
 * in screen pixels.
 */
#include <gtest/gtest.h>

#include "client/hud/menu_bar.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/world.h"

namespace {

struct Bar {
  explicit Bar(Vec2 screen) {
    Stage::Get().Open(Screen::InMemory(int(screen.x), int(screen.y)));
    Object& bar = world.Create("Bar");
    auto& canvas = bar.Add<Canvas>();
    canvas.match = 1;
    canvas.insideSafeArea = true;
    bar.Add<MenuBar>();
    // Added in another order than they stand on the screen. Each element hangs by its own corner:
    // Points covers 366 to 586, and Settings follows at 606. On the right, Logout covers 166 to 6
    // from the edge, and Purse ends at 184 from it.
    Add(bar, "Settings", {0, 1}, 606, 60);
    Add(bar, "Map", {0, 1}, 6, 60);
    Add(bar, "Points", {0, 1}, 366, 220);
    Add(bar, "Logout", {1, 1}, -6, 160);
    Add(bar, "Purse", {1, 1}, -184, 380);
  }
  void Add(Object& bar, const char* name, Vec2 corner, float x, float width) {
    auto& element = world.Create(name, &bar).Add<RectTransform>();
    element.SetPlace({corner, corner, corner, {x, 0}, {width, 60}});
  }
  Rect PlaceOf(const char* name) {
    return world.FindAny(name)->Get<RectTransform>()->ScreenBounds();
  }

  World world{{.headless = false}};
  // Declared after the world, so it is set up after it and ends before it.
  WorldScope scope{world};
};

}  // namespace

TEST(MenuBar, ItsButtonsStandSideBySideWhereverTheScreenIsFree) {
  struct {
    Vec2 screen;
    Rect safe;
  } const phones[] = {{{1280, 720}, {0, 0, 1280, 720}},
                      {{2400, 1080}, {100, 0, 2200, 1080}},
                      {{2400, 1080}, {0, 0, 2300, 1080}},
                      {{600, 800}, {0, 30, 600, 740}}};
  for (auto& phone : phones) {
    Bar bar(phone.screen);
    // Must come before the step, since the layout reads the free part of the screen there.
    Input::Get().SetMobile(true, phone.safe);
    bar.world.Step(0.02);
    // Moves along as the right edge of the last button; the next one may not begin before it. The
    // first is held to the left edge of the free part.
    float end = phone.safe.x;
    for (const char* name : {"Map", "Points", "Settings", "Purse", "Logout"}) {
      const Rect place = bar.PlaceOf(name);
      EXPECT_GE(place.x, end - 0.01f) << name << " at a width of " << phone.screen.x;
      EXPECT_LE(place.Max().y, phone.safe.Max().y + 0.01f) << name;
      end = place.Max().x;
    }
    EXPECT_LE(end, phone.safe.Max().x);
  }
}

TEST(MenuBar, WhatIsHiddenOrWasTakenOutLeavesNoGap) {
  Bar bar({1920, 1080});
  bar.world.Step(0.02);
  const float before = bar.PlaceOf("Settings").x;
  bar.world.FindAny("Map")->SetActive(false);
  auto& points = bar.world.FindAny("Points")->Add<LayoutElement>();
  points.ignored = true;
  const Rect taken = bar.PlaceOf("Points");
  bar.world.Step(0.02);
  // Settings moves left by the widths that fall away, 60 for Map and 220 for Points.
  EXPECT_FLOAT_EQ(bar.PlaceOf("Settings").x, before - 280);
  // An ignored element is no longer moved by the bar, so it stays where it was before the step.
  EXPECT_EQ(bar.PlaceOf("Points"), taken);
}
