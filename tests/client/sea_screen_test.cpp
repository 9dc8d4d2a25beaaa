/*
 * Checks what a player sees and does at sea: the minimap, the world map, the camera and the mark
 * left by a click. The fixture builds a small scene in a client's world and sails to map 1-2. The
 * server's world is entered only briefly, to move the ship or to read where land is. The tests
 * then send clicks, taps and keys, let the sea run, and compare what the client shows with the
 * server or with the expected place.
 */
#include "client/shell/localization_manager.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/world_map_toggle_ui.h"
#include "engine/draw/camera.h"
#include "engine/draw/screen.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/stage.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rect_transform.h"
#include "engine/ui/text.h"
#include "world/map_zone_manager.h"
#include "world/navigation_grid.h"
#include "world/sea_test.h"

// A player who looks at the sea: the client's world is the current one.
class SeaScreen : public testing::Test {
 protected:
  SeaScreen() {
    Object& camera = client.Create("MainCamera");
    camera.Add<Camera>().halfHeight = 7;
    camera.Add<CameraWASD_ReturnToShip>();
    Object& canvas = client.Create("HudCanvas");
    canvas.Add<Canvas>();
    // The world map gets no parent, while the other two hang on the HUD's canvas. Comparing with a
    // string_view compares the letters, not the pointers.
    for (const char* part : {"hud_minimap", "world_map", "world_map_button"})
      client.Instantiate(*client.Template(std::string("screens/") + part),
                         part == std::string_view("world_map") ? nullptr : &canvas);
    SailTo("1-2");
  }

  // The server moves the ship; the second that follows gives the client time to arrive and show
  // the new map.
  void SailTo(const std::string& map) {
    {
      WorldScope scope(sea.server);
      sea.ServerShip(client).Get<MapZoneManager>()->ServerTeleportToMap(map, 0, 0);
    }
    sea.StepFor(1);
  }
  RectTransform& Element(const char* name) { return *client.FindAny(name)->Get<RectTransform>(); }
  RectTransform& Minimap() {
    return *client.FindAny("MiniMapUi")->FindBelow("Background")->Get<RectTransform>();
  }
  // Fractions run from 0 to 1 across the element's box, with y upwards: {0.25, 0.75} is left of
  // the middle and above it.
  static Vec2 PointOn(const RectTransform& element, Vec2 fraction) {
    return element.ToScreen(element.Box().At(fraction));
  }

  Sea sea;
  World& client = sea.Join({.headless = false});
  // Declared last, so it is the first to end, while the sea and the client still exist.
  WorldScope scope{client};
};

TEST_F(SeaScreen, TheMinimapShowsTheIslandsWhereTheServerHasThem) {
  // Icons and the frame of the view would cover pixels that are read below.
  client.FindAny("IconsRoot")->SetActive(false);
  client.FindAny("ViewportBox")->SetActive(false);
  Stage::Get().Open(Screen::InMemory(1920, 1080));
  sea.Step();
  const ServerNavigationGrid* chart;
  CellGrid grid;
  Bounds bounds;
  {
    WorldScope server(sea.server);
    const auto* cells = sea.server.FindFirst<Grid>();
    const auto* box = MapZoneManager::GetMapBounds("1-2");
    chart = ServerNavigationGrid::GetOrBuild(cells, box);
    // Copied, so that they can be used after the server's scope has ended.
    grid = *cells;
    bounds = box->WorldBounds();
  }
  const auto& minimap = Minimap();
  int checked[2] = {};
  // Water is plentiful, so only each 997th cell is tried, but each 7th on land. Ten of either kind
  // are enough.
  for (int i = 0; i < chart->Count(); ++i) {
    const Cell cell = chart->CellAt(i);
    const Vec2 place = grid.Center(cell);
    const bool isLand = chart->IsBlocked(cell);
    // Far from each other, and from shores, where a pixel of the minimap shows both.
    if (i % (isLand ? 7 : 997) || checked[isLand] == 10 || !bounds.Contains(Vec3(place)) ||
        AnyCellOfRing(cell, 1, [&](Cell c) { return chart->IsBlocked(c) != isLand; }))
      continue;
    // The place as a fraction of the map's width and height, which PointOn turns into the pixel
    // that should show it.
    const Vec2 pixel = PointOn(minimap, {(place.x - bounds.Min().x) / (2 * bounds.halfSize.x),
                                         (place.y - bounds.Min().y) / (2 * bounds.halfSize.y)});
    const Pixel color = Stage::Get().GetScreen()->PixelAt(int(pixel.x), int(pixel.y));
    EXPECT_EQ(color.r > color.b, isLand) << place.x << ", " << place.y;  // sand or water
    ++checked[isLand];
  }
  // Without these counts the test would pass even if no cell had qualified.
  EXPECT_EQ(checked[0], 10);
  EXPECT_EQ(checked[1], 10);
}

TEST_F(SeaScreen, TheMinimapNamesTheMapInThePlayersLanguage) {
  LocalizationManager::EnsureExists().SetLanguage("de", false);
  // The language is set first, so the name shown on arrival is already the translated one.
  SailTo("TropicalMap");
  EXPECT_EQ(client.FindAny("MapName")->Get<Text>()->GetText(), "Tropenkarte");
}

TEST_F(SeaScreen, AClickOnTheMinimapMovesTheCameraAndNotTheShip) {
  EXPECT_EQ(client.FindAny("cordtxt")->Get<Text>()->GetText(), "30 BD");
  const Vec2 ship = Sea::PlaceOf(sea.OwnShip(client));
  Input::Get().Click(PointOn(Minimap(), {0.25f, 0.75f}));
  sea.StepFor(1);
  const Vec2 camera = Camera::Main()->GetObject().Position().XY();
  // The map is 59.72 wide and its middle lies at x = 150. A click at 0.25 is a quarter of the
  // width left of that, at 135.07; 0.75 is as far above the middle, at 14.93.
  EXPECT_NEAR(camera.x, 150 - 59.72f / 4, 0.2f);
  EXPECT_NEAR(camera.y, 59.72f / 4, 0.2f);
  EXPECT_EQ(Sea::PlaceOf(sea.OwnShip(client)), ship);
}

TEST_F(SeaScreen, TheWorldMapMarksTheMapOfTheShip) {
  // Joins the names of all markers switched on, so a result of "1-2" also proves that no second
  // one is lit.
  auto marked = [&] {
    std::string names;
    for (const Object* marker : client.FindAny("worldmapimage")->Children())
      if (marker->IsActiveSelf() && !marker->name.ends_with("txt")) names += marker->name;
    return names;
  };
  auto& button = *client.FindFirst<WorldMapToggleUI>();
  EXPECT_FALSE(button.IsWorldMapVisible());
  Input::Get().Click(PointOn(Element("WorldMapBtn"), {0.5f, 0.5f}));
  sea.Step();
  EXPECT_TRUE(button.IsWorldMapVisible());
  EXPECT_EQ(marked(), "1-2");
  SailTo("2-1");
  EXPECT_EQ(marked(), "2-1");
  SailTo("Revor");
  EXPECT_EQ(marked(), "");
  Input::Get().Press(Key::Escape);
  sea.Step();
  EXPECT_FALSE(button.IsWorldMapVisible());
}

TEST_F(SeaScreen, AClickOrTapLeavesAMarkForASecond) {
  const Object& mark = *client.FindAny("ClickMarker");
  const Vec2 openSea{900, 300};
  EXPECT_FALSE(mark.IsActive());
  Input::Get().Click(openSea);
  sea.StepFor(0.6);
  EXPECT_TRUE(mark.IsActive());
  const Color free = mark.Get<SpriteRenderer>()->Tint();
  EXPECT_EQ(free.r, free.b);

  Input::Get().TouchDown(1, openSea + Vec2{200, 0});
  sea.Step();
  Input::Get().TouchUp(1, openSea + Vec2{200, 0});
  // By now 1.2 seconds have passed since the click, but only 0.6 since the tap, which has given
  // the mark a new second.
  sea.StepFor(0.6);
  EXPECT_TRUE(mark.IsActive());
  sea.StepFor(0.6);
  EXPECT_FALSE(mark.IsActive());

  std::vector<PolylineCollider*> shores = client.FindAll<PolylineCollider>();
  auto* camera = client.FindFirst<CameraWASD_ReturnToShip>();
  const Vec3 island = shores.front()->WorldBounds().center;
  // Brings the island into view, so that its place on the screen can be clicked.
  camera->JumpTo(island.XY(), true);
  Input::Get().Click(Camera::Main()->WorldToScreen(island));
  sea.Step();
  EXPECT_TRUE(mark.IsActive());
  // Over land the tint is redder than blue; over open water the two were equal.
  EXPECT_GT(mark.Get<SpriteRenderer>()->Tint().r, mark.Get<SpriteRenderer>()->Tint().b);
}
