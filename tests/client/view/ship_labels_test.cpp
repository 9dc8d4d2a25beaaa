/*
 * Checks the names, medals, health bars and fog that clients draw around ships. A test changes the
 * ship on the server, lets the sea run for a moment so that the change reaches the clients, and
 * then reads the parts below the client's copy of the ship. Bounds and camera values are read with
 * that client's world as the current one. The joined clients aren't headless and get a camera, as
 * the labels follow its zoom.
 */
#include "client/kit/palette.h"
#include "client/view/local_vision_fog_overlay.h"
#include "client/view/player_name_display.h"
#include "client/view/player_world_health_bar.h"
#include "client/view/viewport_frame_controller.h"
#include "combat/player_health.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/world_text.h"
#include "visibility/match_distance_interest_management.h"
#include "world/sea_test.h"

namespace {

// Players with eyes, and what they read under a ship.
class ShipLabels : public testing::Test {
 protected:
  World& Join() {
    World& client = sea.Join({.headless = false});
    // Makes the client's world the current one while the camera's components are added.
    WorldScope scope(client);
    Object& camera = client.Create("MainCamera");
    camera.Add<Camera>().halfHeight = 7;
    camera.Add<ViewportFrameController>();
    return client;
  }
  // Dereferences what it finds, so the part has to exist. Where a part may be absent, the tests
  // call FindBelow() themselves.
  template <class T = Visual>
  static T& Part(ShipRouteMove* ship, const char* name) {
    return *ship->GetObject().FindBelow(name)->Get<T>();
  }
  static std::string Read(ShipRouteMove* ship, const char* label) {
    return Part<WorldText>(ship, label).Text();
  }
  static std::string Picture(ShipRouteMove* ship, const char* medal) {
    const auto& shown = Part<SpriteRenderer>(ship, medal);
    // A hidden medal may still hold its last sprite, so being switched off counts as no picture.
    return shown.IsEnabled() ? shown.GetSprite()->path : "";
  }

  Sea sea;
};

TEST_F(ShipLabels, EverybodyReadsWhoSailsAShip) {
  World &own = Join(), &other = Join();
  ShipRouteMove& ship = sea.ServerShip(own);
  // The first letter is a full-width K, which the label must show as a plain one.
  ship.SetPlayerInfo("Ｋing", 42);
  sea.StepFor(0.2);
  EXPECT_EQ(Read(sea.ShipSeenBy(other, own), "PlayerNameLabel"), "<#FFFFFFFF>King</color>");
  ship.SetGuildTag("ABC");
  sea.StepFor(0.2);
  // Joins after the name and tag were set, so it has to receive them as existing state and not as
  // a change.
  World& late = Join();
  sea.StepFor(0.2);
  for (World* client : {&own, &other, &late}) {
    ShipRouteMove* seen = sea.ShipSeenBy(*client, own);
    EXPECT_EQ(Read(seen, "PlayerNameLabel"),
              "<color=#FFD700>[ABC]</color> <#FFFFFFFF>King</color>");
    EXPECT_EQ(Read(seen, "PlayerIdLabel"), "<#C9E4ECFF>Tidewake-42</color>");
  }
  // A negative id leaves the id label empty.
  ship.SetPlayerInfo("Bot", -3);
  sea.StepFor(0.2);
  EXPECT_EQ(Read(sea.ShipSeenBy(other, own), "PlayerIdLabel"), "");
}

TEST_F(ShipLabels, MedalsStandBesideTheName) {
  World& own = Join();
  const struct {
    int id, medal, badge;
    bool showsBadge, isEarly;
    // The rows mark the limits: badge 101 and 161 have a picture, 100 and 162 have none. The early
    // badge replaces the other for player 57 but not for 157.
    const char *left, *right;
  } cases[] = {
      {57, 0, 100, true, false, "", ""},
      {57, 18, 101, true, false, "medal/18", "BattlePointsMedal/101"},
      {57, 0, 161, true, false, "", "BattlePointsMedal/161"},
      {57, 1, 162, true, false, "medal/1", ""},
      {57, 1, 120, false, false, "medal/1", ""},
      {57, 1, 120, true, true, "medal/1", "specialmedal/1of100players"},
      {157, 1, 120, true, true, "medal/1", "BattlePointsMedal/120"},
  };
  ShipRouteMove& ship = sea.ServerShip(own);
  // All rows use the same ship, so a picture left over from the row before would be noticed. The
  // last row has to show both medals, because their places are compared after the loop.
  for (const auto& c : cases) {
    ship.SetPlayerInfo("A captain with a very long name", c.id);
    ship.SetMedalIndex(c.medal);
    ship.SetBpMedalSpriteId(c.badge);
    ship.SetBpMedalVisible(c.showsBadge);
    ship.SetEarlyPirateBadgeVisible(c.isEarly);
    sea.StepFor(0.2);
    SCOPED_TRACE(testing::Message() << c.id << ' ' << c.medal << ' ' << c.badge);
    EXPECT_EQ(Picture(&sea.OwnShip(own), "MedalSprite"), c.left);
    EXPECT_EQ(Picture(&sea.OwnShip(own), "BpMedalSprite"), c.right);
  }
  WorldScope scope(own);
  const Bounds name = Part(&sea.OwnShip(own), "PlayerNameLabel").WorldBounds();
  EXPECT_LT(Part(&sea.OwnShip(own), "MedalSprite").WorldBounds().Max().x, name.Min().x);
  EXPECT_GT(Part(&sea.OwnShip(own), "BpMedalSprite").WorldBounds().Min().x, name.Max().x);
}

TEST_F(ShipLabels, KeepTheirSizeOnTheScreenAndStayOffTheHull) {
  World& own = Join();
  sea.ServerShip(own).SetPlayerInfo("Captain", 42);
  Vec2 nameSize, barSize;
  // The zoom of 7 must come first: it sets the sizes that the other two are compared with.
  for (float halfHeight : {7.f, 3.f, 12.f}) {
    {
      WorldScope scope(own);
      Camera::Main()->halfHeight = halfHeight;
    }
    sea.StepFor(0.2);
    WorldScope scope(own);
    const float pixels = Camera::Main()->PixelsPerUnit();
    // Turns half a size in world units into a whole one in pixels, hence the factor 2.
    auto sizeOf = [&](const Bounds& bounds) { return bounds.halfSize.XY() * (2 * pixels); };
    const Bounds name = Part(&sea.OwnShip(own), "PlayerNameLabel").WorldBounds();
    const Bounds bar = Part(&sea.OwnShip(own), "HealthBarBorder").WorldBounds();
    if (halfHeight == 7) {
      nameSize = sizeOf(name);
      barSize = sizeOf(bar);
      EXPECT_GT(nameSize.x, 30);
      EXPECT_GT(barSize.x, 40);
    }
    SCOPED_TRACE(halfHeight);
    EXPECT_LT(Distance(sizeOf(name), nameSize), 1);
    EXPECT_LT(Distance(sizeOf(bar), barSize), 1);
    // From top to bottom: the hull, the name at least 0.28 units below the ship's place, then the
    // bar.
    EXPECT_LT(name.Max().y, Sea::PlaceOf(sea.OwnShip(own)).y - 0.28f);
    EXPECT_LT(bar.Max().y, name.Min().y);
  }
}

TEST_F(ShipLabels, HealthBarShrinksToItsLeftEnd) {
  World& own = Join();
  auto& health = *sea.ServerShip(own).Get<PlayerHealth>();
  health.maxHp = 1000;
  for (int hp : {1000, 500, 0}) {
    health.hp = hp;
    sea.StepFor(0.2);
    WorldScope scope(own);
    const Bounds whole = Part(&sea.OwnShip(own), "HealthBarBG").WorldBounds();
    const Bounds fill = Part(&sea.OwnShip(own), "HealthBarFill").WorldBounds();
    // Half the hit points make the fill half as wide, and an equal left end means that its centre
    // moves left as it shrinks. At 0 it has no width but still sits at that end.
    EXPECT_NEAR(fill.halfSize.x, whole.halfSize.x * float(hp) / 1000, 0.001f);
    EXPECT_NEAR(fill.Min().x, whole.Min().x, 0.001f);
  }
  const std::pair<float, Color> colors[] = {{1, Palette::green},
                                            {0.8f, {0.5f, 0.78f, 0.2f, 1}},
                                            {0.7f, {0.725f, 0.79f, 0.1f, 1}},
                                            {0.1f, {0.775f, 0.125f, 0, 1}},
                                            {0, {0.7f, 0.05f, 0, 1}}};
  for (const auto& [fraction, color] : colors)
    EXPECT_EQ(Pixel(PlayerWorldHealthBar::GetHealthColor(fraction)), Pixel(color)) << fraction;
}

TEST_F(ShipLabels, HitPointsAreShort) {
  const std::pair<int, const char*> cases[] = {
      {950, "950"}, {1500, "1.5k"}, {999999, "1000.0k"}, {2500000, "2.5M"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(WorldHealthBar::FormatHp(value), text);
}

TEST_F(ShipLabels, FogSurroundsTheOwnShipOnly) {
  World &own = Join(), &other = Join();
  sea.StepFor(0.2);
  ShipRouteMove *ship = &sea.OwnShip(own), *stranger = sea.ShipSeenBy(own, other);
  EXPECT_FALSE(stranger->Get<LocalVisionFogOverlay>());
  EXPECT_FALSE(stranger->GetObject().FindBelow("LocalCircle"));
  EXPECT_TRUE(ship->GetObject().FindBelow("LocalCircle"));
  // The fog lies over strangers and under everything of the own ship.
  EXPECT_EQ(Part(ship, "LocalVisionFogOverlay").Order(), 250);
  EXPECT_EQ(Part(ship, "PlayerNameLabel").Order(), 300);
  EXPECT_EQ(Part(ship, "HealthBarFill").Order(), 300);
  EXPECT_EQ(Part(stranger, "PlayerNameLabel").Order(), 100);

  WorldScope scope(own);
  const auto& fog = *ship->Get<LocalVisionFogOverlay>();
  // The clear area is an ellipse whose height is 0.72 of its width: 15.4 * 0.72 = 11.088. With an
  // extra range of 2 it shrinks to 14.3, and 14.3 * 0.72 = 10.296.
  EXPECT_LT(Distance(fog.ClearRadius(), {15.4f, 11.088f}), 0.001f);
  own.FindFirst<MatchDistanceInterestManagement>()->preloadRangeExtra = 2;
  EXPECT_LT(Distance(fog.ClearRadius(), {14.3f, 10.296f}), 0.001f);

  // Clear around the ship and denser outwards.
  Camera::Main()->halfHeight = 12;
  // Lets the fog follow the new zoom and range without moving anything.
  own.Step(0);
  const auto& clouds = Part<MeshRenderer>(ship, "LocalVisionFogOverlay");
  const Vec2 middle = clouds.GetObject().Position().XY();
  int clear = 0, cloudy = 0, dense = 0;
  for (const Vertex& corner : clouds.corners) {
    const Vec2 way = middle + corner.at - Sea::PlaceOf(*ship);
    // Dividing by the two radii makes the ellipse a unit circle: below 1 a corner lies in the
    // clear area, above 1.45 well outside. Corners in between, where the fog thickens, aren't
    // judged.
    const float distance = Vec2{way.x / 14.3f, way.y / 10.296f}.Length();
    clear += distance < 1 && corner.color.a == 0;
    cloudy += distance < 1 && corner.color.a != 0;
    dense += distance > 1.45f && corner.color.a > 100;
  }
  EXPECT_GT(clear, 50);
  EXPECT_EQ(cloudy, 0);
  EXPECT_GT(dense, 50);

  LocalVisionFogOverlay::ApplyEnabledToAll(false);
  EXPECT_FALSE(clouds.IsEnabled());
}

}  // namespace
