/*
 * Plays a client with a 1920 x 1080 screen against a server in the same process and checks the
 * framed view, the camera, steering by click, key and touch, and the ship's pictures. Input goes
 * in at screen positions worked out from world places by the camera, the sea is stepped, and the
 * results are read from the camera, the ship or the number of orders sent. Two tests at the end
 * need no sea: one checks headings, the other stored settings.
 */
#include <nlohmann/json.hpp>

#include "client/shell/game_keybinds.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/local_ship_click_input.h"
#include "client/view/mobile_hud_controls.h"
#include "client/view/ship_visual_anim8_dir.h"
#include "client/view/viewport_frame_controller.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/draw/camera.h"
#include "engine/draw/screen.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/stage.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/input_field.h"
#include "engine/ui/ui.h"
#include "npc/glitter_entity.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

// A player at a screen of 1920 x 1080 pixels, whose ship lies in the middle of the first map.
class ViewTest : public testing::Test {
 protected:
  ViewTest() {
    Object& object = own.Create("MainCamera");
    camera = &object.Add<Camera>();
    camera->halfHeight = 7;
    control = &object.Add<CameraWASD_ReturnToShip>();
    Set(*control, R"({"offset": [0, 0, -10]})");
    sea.StepFor(0.5);
  }
  // Sets a component's fields from JSON through the reader it is loaded with, so names are those
  // of its Fields().
  static void Set(Component& component, const char* fields) {
    const auto json = nlohmann::json::parse(fields);
    FieldReader reader{Json(&json)};
    component.Fields(reader);
  }
  void ChooseView(int setting) {
    GameKeybinds::Get().ViewportSize = setting;
    // Applied by hand, so that the new frame can be measured without a step.
    ViewportFrameController::Instance()->Apply();
  }
  void OnServer(auto&& action) {
    // The server is the current world just for this call; afterwards it is the client again.
    WorldScope server(sea.server);
    action();
  }
  Vec2 CameraPlace() const { return camera->GetObject().Position().XY(); }
  Vec2 ShipPlace() const { return Sea::PlaceOf(ship); }
  // How many orders the click brings to the server.
  int OrdersAfter(Vec2 place, int button = Key::Mouse0, double seconds = 0.02) {
    const uint32_t before = ship.OrdersSent();
    input.Click(camera->WorldToScreen(Vec3(place)), button);
    sea.Step(seconds);
    return int(ship.OrdersSent() - before);
  }

  // The order of these members matters: the sea exists before its clients, and the scope makes the
  // player's world current before Input::Get() is asked. Destruction runs the other way round.
  Sea sea;
  World& own = sea.Join({.headless = false});
  World& other = sea.Join();
  WorldScope scope{own};
  ShipRouteMove& ship = sea.OwnShip(own);
  Input& input = Input::Get();
  Camera* camera;
  CameraWASD_ReturnToShip* control;
};

TEST_F(ViewTest, FramedAndWholeViews) {
  const float zoom = camera->halfHeight;
  struct Case {
    int setting;
    float width, height;
  };
  for (const Case& test : {Case{1, 763.8f, 572.9f},
                           {4, 1403.6f, 893.2f},
                           {0, 616, 462},
                           {9, 616, 462},
                           {5, 1920, 1019.5f}}) {
    ChooseView(test.setting);
    const Rect view = camera->PixelViewport();
    EXPECT_NEAR(view.width, test.width, 0.1) << test.setting;
    EXPECT_NEAR(view.height, test.height, 0.1) << test.setting;
    EXPECT_NEAR(view.Center().x, 960, 0.1);
    // The view leaves out the top 5.6 percent of the screen: 1080 * 0.944 = 1019.5, so its centre
    // lies below the screen's.
    EXPECT_NEAR(view.Center().y, 1019.5 / 2, 0.1);
    EXPECT_NEAR(ViewportFrameController::ViewportScale(), test.height / 1020, 0.001);

    const auto* frame = own.FindAny("FrameUiImage");
    EXPECT_EQ(frame->IsActive(), test.setting != 5);
    const Rect picture = frame->Get<RectTransform>()->ScreenBounds();
    // The hole in the frame's picture starts 15.88 percent from the left and 20.02 percent from
    // below, and ends 16.78 percent before the right. It must coincide with the view, even while
    // the frame is hidden.
    EXPECT_NEAR(picture.x + picture.width * 0.1588, view.x, 0.5);
    EXPECT_NEAR(picture.y + picture.height * 0.2002, view.y, 0.5);
    EXPECT_NEAR(picture.width * (1 - 0.1588 - 0.1678), view.width, 0.5);
  }
  // Changing the frame leaves the zoom alone. The viewport expected next belongs to setting 5, so
  // that case has to stay last.
  EXPECT_NEAR(camera->halfHeight, zoom, 0.001);
  EXPECT_EQ(camera->viewport, (Rect{0, 0, 1, 1 - 0.056f}));
}

TEST_F(ViewTest, OutlivesAWindowWithoutPixels) {
  const float zoom = camera->halfHeight;
  // In the middle the window is 0 x 0. A division by that height could leave a zoom or place that
  // isn't a number, which the return to 1080 wouldn't mend.
  for (int size : {1080, 0, 1080}) {
    Stage::Get().Open(Screen::InMemory(size * 16 / 9, size));
    sea.StepFor(0.2);
  }
  EXPECT_NEAR(camera->halfHeight, zoom, 0.01);
  EXPECT_LT(Distance(CameraPlace(), ShipPlace()), 0.01);
}

TEST_F(ViewTest, LooksPastTheSeaOnlyAsFarAsMenusReach) {
  for (int setting : {1, 3, 5})
    for (float zoom : {3, 12, 50})
      for (Vec2 side : {Vec2{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}) {
        ChooseView(setting);
        camera->halfHeight = zoom;
        // Aims far outside the sea, so that the camera stops at its limit in that corner.
        control->JumpTo(side * 99, true);
        sea.Step();
        const Rect view = camera->PixelViewport();
        const Vec2 corner = camera->WorldToScreen(Vec3(side * 29.86f)) - view.Center();
        // The sea's corner may come into the view by 370 pixels, or a quarter of a narrower view.
        // At 1920 it lies 960 - 370 = 590 from the centre, at 763.8 it lies 381.9 - 190.95 =
        // 190.95. Multiplying by the side lets one formula serve all four corners.
        EXPECT_NEAR(side.x * corner.x, view.width / 2 - std::min(370.f, view.width / 4), 0.5)
            << setting << zoom;
        EXPECT_NEAR(side.y * corner.y, view.height / 2 - std::min(200.f, view.height / 4), 0.5)
            << setting << zoom;
      }
  auto& puddle = own.Create("puddle").Add<BoxCollider>();
  // A sea much smaller than the view leaves no room to roam, so the camera stays at its middle.
  puddle.size = {0.1f, 0.1f};
  ship.SetSeaBounds(&puddle);
  control->JumpTo({5, 5}, true);
  EXPECT_EQ(CameraPlace(), Vec2());
}

TEST_F(ViewTest, RoamsAtOneSpeedAndReturns) {
  // The corner is at a height of 1010 because the view ends at 1019.5 and not at the screen's
  // 1080.
  const Vec2 rightEdge{1915, 500}, corner{1915, 1010};
  struct Case {
    const char* with;
    std::vector<int> keys;
    Vec2 pointer, direction;
  };
  const float diagonal = std::sqrt(0.5f);
  for (const Case& test : {Case{"key", {'d'}, {900, 500}, {1, 0}},
                           {"two keys", {'a', 's'}, {900, 500}, {-diagonal, -diagonal}},
                           {"edge", {Key::Mouse0}, rightEdge, {1, 0}},
                           {"corner", {Key::Mouse0}, corner, {diagonal, diagonal}},
                           {"both", {'d', Key::Mouse0}, rightEdge, {1, 0}}}) {
    sea.StepFor(0.3);
    const Vec2 start = CameraPlace();
    EXPECT_LT(Distance(start, ShipPlace()), 0.01) << test.with;
    input.MoveMouse(test.pointer);
    for (int key : test.keys) input.Press(key);
    sea.Step(0.05);
    sea.Step(0.05);
    sea.Step(0.5);  // a hitch counts as a tenth of a second
    // The steps count as 0.05 + 0.05 + 0.1 = 0.2 seconds, which at 25 units per second is 5 units.
    // Diagonals go equally far, about 3.54 along each axis.
    EXPECT_LT(Distance(CameraPlace() - start, test.direction * (25 * 0.2f)), 0.01) << test.with;
    for (int key : test.keys) input.Release(key);
    input.Press('f');
    sea.Step();
    input.Release('f');
    EXPECT_LT(Distance(CameraPlace(), ShipPlace()), 0.01) << test.with;
  }
}

TEST_F(ViewTest, IsThereWhenTheShipJumps) {
  // Looks elsewhere first, so that the camera has to come back by itself when the ship jumps.
  control->JumpTo({20, 20}, true);
  OnServer([&] { sea.ServerShip(own).Get<MapZoneManager>()->ServerTeleportToMap("1-2", 122, 0); });
  const Vec2 before = ShipPlace();
  // Ends in the step in which the ship arrives, so the camera must be there in that same step.
  ASSERT_TRUE(sea.Until([&] { return Distance(ShipPlace(), before) > 50; }));
  // The ship lands at 122, close to the new map's left edge at 150 - 29.86 = 120.14. The camera
  // therefore stops at its limit, with that edge 370 pixels into the view, and follows the ship in
  // height alone.
  EXPECT_NEAR(camera->WorldToScreen({150 - 29.86f, 0}).x, 370, 0.5);
  EXPECT_NEAR(CameraPlace().y, ShipPlace().y, 0.01);
}

TEST_F(ViewTest, ShipHoldsAStraightCourse) {
  const auto* picture = ship.GetObject().Child("Ship")->Get<SpriteRenderer>();
  struct Case {
    Vec2 target;
    const char *first, *second;
  };
  for (const Case& test : {Case{{0, 8.25f}, "up1", "up2"},
                           {{5, 8.25f}, "right1", "right2"},
                           {{1, 6.25f}, "downLeft", "downLeft"}}) {
    const Vec2 start = ShipPlace();
    const Vec2 course = (test.target - start) / Distance(start, test.target);
    input.Click(camera->WorldToScreen(Vec3(test.target)));
    // Lets the order reach the server and the ship turn before its picture is judged.
    sea.StepFor(0.6);
    std::string shown;
    for (int i = 0; i < 30; ++i) {
      sea.Step();
      const Vec2 way = ShipPlace() - start;
      // As the course has length 1, this cross product is the ship's distance from the straight
      // line.
      EXPECT_NEAR(way.x * course.y - way.y * course.x, 0, 0.26) << test.first;
      const std::string& name = picture->GetSprite()->name;
      EXPECT_TRUE(name == test.first || name == test.second) << name;
      // Notes a picture when it changes, so the list can show that the second one had its turn.
      if (!shown.ends_with(name)) shown += " " + name;
    }
    EXPECT_EQ(shown.find(test.second) != shown.npos, true) << shown;
    EXPECT_TRUE(sea.Until([&] { return ShipPlace() == test.target; }));
    sea.StepFor(0.5);
  }
}

TEST_F(ViewTest, ClicksThatMeanSomethingElse) {
  auto place = [&](const char* layer, Vec2 at) -> Object& {
    Object& object = own.Create(layer);
    object.layer = own.LayerNamed(layer);
    object.SetPosition(Vec3(at));
    object.Add<BoxCollider>();
    return object;
  };
  control->JumpTo({}, true);  // which doesn't follow the ship
  // The two objects share a layer and differ in their component: the first takes left clicks like
  // a ship, the glitter lets them through to the sea.
  place("NPC", {3, 0}).Add<NetIdentity>();
  place("NPC", {-3, 0}).Add<GlitterEntity>();
  OnServer([&] { sea.ServerShip(other).ForceTeleportSnap({0, 4.25f}, 0); });
  Object& window = own.Create("window", &own.Create("canvas"));
  window.Parent()->Add<Canvas>();
  // The window is placed on the screen above the world place (3, 3), which works while the camera
  // stands still.
  window.Add<RectTransform>().SetScreenPosition(camera->WorldToScreen({3, 3}));
  window.Add<Image>();
  sea.StepFor(0.5);

  ASSERT_EQ(Sea::PlaceOf(*sea.ShipSeenBy(own, other)), Vec2(0, 4.25f));

  const Vec2 sign = own.FindActive("QuestStatus")->Position().XY() + Vec2(0, 0.2f);
  struct Case {
    const char* on;
    Vec2 at;
    int left, right;
  };
  for (const Case& test : {Case{"sea", {1, -3}, 1, 1},
                           {"a computer ship", {3, 0}, 0, 1},
                           {"a player's ship", {0, 4.25f}, 0, 1},
                           {"flotsam, which lies still", {-3, 0}, 1, 1},
                           {"an island", {-8.5f, 6.8f}, 0, 0},
                           {"a quest giver's sign before it", sign, 1, 1},
                           {"a window", {3, 3}, 0, 0},
                           {"the view's edge", {0, -6.9f}, 0, 1}}) {
    EXPECT_EQ(OrdersAfter(test.at), test.left) << test.on;
    // The pauses keep the limit on quick clicks from swallowing the next one.
    sea.StepFor(0.2);
    EXPECT_EQ(OrdersAfter(test.at, Key::Mouse1), test.right) << test.on;
    sea.StepFor(0.2);
  }
  ChooseView(1);
  // The framed view reaches 7 * 763.8 / 572.9 = 9.3 units to each side, so 12 lies outside it,
  // though still on the screen.
  EXPECT_EQ(OrdersAfter({12, 0}, Key::Mouse1), 0) << "beside the framed view";
}

TEST_F(ViewTest, AClickOnTheHammerSignEndsTheRepairAlone) {
  OnServer([&] { sea.ServerShip(own).Get<ShipRepairSystem>()->isRepairing = true; });
  sea.StepFor(0.5);
  const Vec2 sign = own.FindActive("RepairIndicator")->Position().XY();
  // The click is used up by the sign: it ends the repair and must not send the ship there too.
  EXPECT_EQ(OrdersAfter(sign), 0);
  sea.StepFor(0.2);
  EXPECT_FALSE(ship.Get<ShipRepairSystem>()->isRepairing);
  EXPECT_EQ(OrdersAfter(sign), 1) << "the sign is gone";
}

TEST_F(ViewTest, KeysOfATextSteerNothing) {
  GameKeybinds::Get().ForceMove = 'g';
  Object& field = own.Create("field", &own.Create("canvas"));
  field.Parent()->Add<Canvas>();
  input.MoveMouse(camera->WorldToScreen({2, 2}));
  auto ordersAfterKey = [&] {
    const uint32_t before = ship.OrdersSent();
    // Press and release come without a step between them, and such a short touch must still count.
    input.Press('g');
    input.Release('g');
    sea.StepFor(0.2);
    return int(ship.OrdersSent() - before);
  };
  EXPECT_EQ(ordersAfterKey(), 1);
  field.Add<InputField>().Focus();
  EXPECT_EQ(ordersAfterKey(), 0);
  Ui::Get().Select(nullptr);
  EXPECT_EQ(ordersAfterKey(), 1);
}

TEST_F(ViewTest, ClicksComeOneAtATime) {
  auto& clicks = *ship.Get<LocalShipClickInput>();
  EXPECT_EQ(OrdersAfter({2, 2}), 1);
  EXPECT_EQ(OrdersAfter({2, 3}), 0) << "too soon";
  clicks.ResetLocalSendStateAfterResync();
  EXPECT_EQ(OrdersAfter({2, 3}), 1);

  OnServer([&] { sea.ServerShip(own).ForceStopAllMovement(); });
  sea.StepFor(1);
  // Each click is followed by 0.12 seconds. A second click on the same cell is refused after that
  // time, and the third, 0.24 seconds after the first, is taken.
  EXPECT_EQ(OrdersAfter({2, 2.25f}, Key::Mouse0, 0.12), 1);
  EXPECT_EQ(OrdersAfter({2, 2.25f}, Key::Mouse0, 0.12), 0) << "the same cell";
  EXPECT_EQ(OrdersAfter({2, 2.25f}, Key::Mouse0, 0.12), 1);

  sea.StepFor(1);
  // Two orders per second leave 0.5 seconds between them, so the clicks at 0.15 and 0.3 seconds
  // have to wait. The later replaces the earlier, and one order goes out for both.
  Set(clicks, R"({"sendRateHz": 2})");
  EXPECT_EQ(OrdersAfter({-2, 2}, Key::Mouse0, 0.15), 1);
  EXPECT_EQ(OrdersAfter({-2, -2}, Key::Mouse0, 0.15), 0);
  EXPECT_EQ(OrdersAfter({4, 0.25f}, Key::Mouse0, 0.15), 0);
  const uint32_t before = ship.OrdersSent();
  sea.StepFor(5);
  EXPECT_EQ(ship.OrdersSent() - before, 1u) << "the last of those that waited";
  EXPECT_EQ(ShipPlace(), Vec2(4, 0.25f));

  sea.ServerShip(own).Get<PlayerHealth>()->isDead = true;
  sea.StepFor(0.5);
  EXPECT_EQ(OrdersAfter({2, 2}), 0);
}

TEST_F(ViewTest, JoystickBelongsToTheLastFinger) {
  own.Create("touch").Add<MobileHudControls>();
  sea.Step();
  const Vec2 middle = own.FindAny("MobileJoystickBase")->Get<RectTransform>()->ScreenPosition();
  auto steer = [&] {
    sea.Step();
    return MobileHudControls::CameraMove();
  };
  input.TouchDown(1, middle);
  EXPECT_EQ(steer(), Vec2());
  // Far beyond the stick's reach, so the result is held at length 1.
  input.TouchMove(1, middle + Vec2{500, 0});
  EXPECT_EQ(steer(), Vec2(1, 0));
  const Vec2 start = CameraPlace();
  sea.Step(0.1);
  // 0.1 seconds at 25 units per second.
  EXPECT_LT(Distance(CameraPlace() - start, {2.5f, 0}), 0.01) << "as fast as with keys";
  input.TouchDown(2, middle + Vec2{0, -32.5f});
  // 32.5 pixels give half the speed, so the full way is 65. The second finger takes over while the
  // first is still down, and lifting the first then changes nothing.
  EXPECT_EQ(steer(), Vec2(0, -0.5f));
  input.TouchUp(1, middle);
  EXPECT_EQ(steer(), Vec2(0, -0.5f));
  input.TouchUp(2, middle);
  EXPECT_EQ(steer(), Vec2());
}

TEST(ShipVisualTest, HeadingsHaveSectors) {
  using Ship = ShipVisualAnim8Dir_FromDelta;
  // Each of the eight directions covers 45 degrees around its middle, so right ends at 22.5: 22.4
  // still belongs to it, 22.6 is up right.
  const std::pair<float, Ship::Dir> cases[] = {
      {0, Ship::Dir::Right},          {22.4f, Ship::Dir::Right},
      {22.6f, Ship::Dir::UpRight},    {90, Ship::Dir::Up},
      {135, Ship::Dir::UpLeft},       {180, Ship::Dir::Left},
      {-153.4f, Ship::Dir::DownLeft}, {-90, Ship::Dir::Down},
      {-26.6f, Ship::Dir::DownRight}, {-22.4f, Ship::Dir::Right}};
  for (auto [degrees, dir] : cases)
    EXPECT_EQ(Ship::DirFromVector(std::cos(degrees * 0.0174533f), std::sin(degrees * 0.0174533f)),
              dir)
        << degrees;
}

TEST_F(ViewTest, EliteShipsLendTheirPictures) {
  Object& object = *ship.GetObject().Child("Ship");
  auto& visual = *object.Get<ShipVisualAnim8Dir_FromDelta>();
  auto shown = [&] { return object.Get<SpriteRenderer>()->GetSprite()->path; };
  const std::string own = shown();
  visual.ApplyEliteSprites(EliteSpriteSet::Load("EliteSpriteSets/elite_1"));
  EXPECT_EQ(shown(), "EliteSpriteSets/elite_1");
  // A set without pictures gives the ship its own back.
  visual.ApplyEliteSprites(EliteSpriteSet::Load("EliteSpriteSets/none"));
  EXPECT_EQ(shown(), own);
}

TEST(GameKeybindsTest, AreKeptInTheUsersStore) {
  World world;
  WorldScope scope(world);
  // Written before the first Get() in this world, so that the settings are read from these values.
  world.settings.SetInt("gfx_fpscap", 75);
  world.settings.SetInt("gen_fogeffect", 2);
  world.settings.SetInt("key_up", 'i');
  GameKeybinds& settings = GameKeybinds::Get();
  EXPECT_EQ(settings.FPSCap, 0) << "nobody can choose 75";
  EXPECT_FALSE(settings.FogEffectEnabled);
  EXPECT_EQ(settings.MoveUp, 'i');
  EXPECT_EQ(settings.MoveDown, 's');

  settings.FPSCap = 240;
  settings.UIScale = 1.25f;
  settings.Fullscreen = true;
  settings.Save();
  // Wipes the values in memory, so that what is compared below can have come from the store alone.
  settings = {};
  settings.ForceReload();
  EXPECT_EQ(settings.FPSCap, 240);
  EXPECT_EQ(settings.UIScale, 1.25f);
  EXPECT_TRUE(settings.Fullscreen);
}

}  // namespace
