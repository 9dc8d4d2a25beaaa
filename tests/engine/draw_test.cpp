/*
 * Draws small scenes into pictures in memory and compares single pixels with the colours expected
 * there. Most tests build objects in the fixture's world, let world.Step draw them and read the
 * picture through At, which asks the camera for the pixel. Two tests use a Painter directly on a
 * larger screen, without the world. The rest check the layout of texts and the loading of sprites,
 * partly without a picture.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/draw/camera.h"
#include "engine/draw/line.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/particles.h"
#include "engine/draw/screen.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/draw/world_text.h"
#include "engine/resources.h"
#include "engine/world.h"

namespace {

const Pixel kRed(255, 0, 0), kBlue(0, 0, 255), kGreen(0, 255, 0), kSea(0, 0, 0);

// A sprite has 100 pixels to a unit here, so the default size is one unit square: placed at (0, 0)
// it covers -0.5 to 0.5 both ways.
Sprite Plain(Pixel color, int width = 100, int height = 100) {
  return Sprite(Texture::Create(width, height, std::vector<Pixel>(size_t(width) * height, color)));
}

// A drawn world of 200 x 100 pixels, ten pixels to a unit, whose middle is (0, 0).
class DrawTest : public testing::Test {
 protected:
  DrawTest() {
    Stage::Get().Open(Screen::InMemory(200, 100));
    camera = &world.Create("MainCamera").Add<Camera>();
    camera->clearColor = {0, 0, 0, 1};
  }
  SpriteRenderer& Show(const Sprite& sprite, Vec3 position, int order = 0) {
    Object& object = world.Create("thing");
    object.SetPosition(position);
    auto& shown = object.Add<SpriteRenderer>();
    shown.SetSprite(sprite);
    shown.SetOrder(order);
    return shown;
  }
  // Reads what the last Step has drawn, so a change to the scene needs another Step before it
  // shows. The position is cut down to a whole pixel: x = 0.2 is pixel 102 of 200.
  Pixel At(float x, float y) {  // of the picture, by world position
    Vec2 pixel = camera->WorldToScreen({x, y});
    return Stage::Get().GetScreen()->PixelAt(int(pixel.x), int(pixel.y));
  }

  // The false makes this a drawn world. The default is a headless one, in which sprites have no
  // texture.
  World world{WorldSetup{false}};
  WorldScope scope{world};
  Camera* camera;
};

TEST_F(DrawTest, VisualsLieByOrderThenCreation) {
  auto& red = Show(Plain(kRed), {0, 0});
  auto& blue = Show(Plain(kBlue), {0.5f, 0});
  auto& green = Show(Plain(kGreen), {0, 0.5f}, -1);
  world.Step(0.1);
  // Red and blue overlap from 0 to 0.5, where the later one wins. Green was made last, but its
  // order of -1 puts it below both, so it shows only above red's upper edge at 0.5.
  EXPECT_EQ(At(0.2f, 0), kBlue);
  EXPECT_EQ(At(-0.3f, 0.2f), kRed);
  EXPECT_EQ(At(-0.3f, 0.8f), kGreen);
  EXPECT_EQ(At(-0.3f, 1.2f), kSea);

  // Changes to the order, to the enabled state and to the object's existence must all reach the
  // next picture.
  red.SetOrder(5);
  blue.SetEnabled(false);
  world.Destroy(&green.GetObject());
  world.Step(0.1);
  EXPECT_EQ(At(0.2f, 0), kRed);
  EXPECT_EQ(At(0.8f, 0), kSea);
  EXPECT_EQ(At(-0.3f, 0.8f), kSea);
}

TEST_F(DrawTest, ShipsCoverThoseBehindThem) {
  SpriteRenderer* ships[] = {&Show(Plain(kRed), {0, 0}), &Show(Plain(kBlue), {0, 0.3f}),
                             &Show(Plain(kGreen), {0, -0.3f})};
  // Among upright sprites the lower position covers the higher one. By creation alone blue would
  // lie over red at (0, 0.3).
  for (auto* ship : ships) ship->isUpright = true;
  world.Step(0.1);
  EXPECT_EQ(At(0, 0.6f), kBlue);
  EXPECT_EQ(At(0, 0.3f), kRed);
  EXPECT_EQ(At(0, 0), kGreen);
  // Blue is now the lowest of the three, reaching from -1.1 to -0.1, and so covers green where
  // they overlap.
  ships[1]->GetObject().SetPosition({0, -0.6f});
  world.Step(0.1);
  EXPECT_EQ(At(0, -0.2f), kBlue);
}

TEST_F(DrawTest, SpritesFollowTheirParentsPlace) {
  auto& flag = Show(Plain(kRed, 200, 20), {2, 0});  // a flat strip
  Object& ship = world.Create("ship");
  flag.GetObject().SetParent(&ship);
  // The flag's place (2, 0) turns to (0, 2), and its strip of 2 x 0.2 now stands from 1 to 3 above
  // the ship.
  ship.SetLocalRotation(90);
  world.Step(0.1);
  EXPECT_EQ(At(0, 2.9f), kRed);  // turned upright, above the ship
  EXPECT_EQ(At(2, 0), kSea);
  // A parent without size hides its children.
  ship.SetLocalScale({0, 0, 0});
  world.Step(0.1);
  EXPECT_EQ(At(0, 2), kSea);
}

TEST_F(DrawTest, CameraShowsItsPartOfTheWorldOnly) {
  auto& near = Show(Plain(kRed), {0, 0});
  // The square of 40 units is larger than the whole view, so only the viewport can limit what is
  // seen of it.
  near.GetObject().SetLocalScale({40, 40, 1});
  auto& far = Show(Plain(kBlue), {30, 0});
  camera->SetPixelViewport({50, 20, 100, 60});
  world.Step(0.1);
  Screen& screen = *Stage::Get().GetScreen();
  EXPECT_EQ(screen.PixelAt(50, 20), kRed);
  EXPECT_EQ(screen.PixelAt(149, 79), kRed);
  // Each of these lies one pixel beyond an edge of the viewport, which spans 50 to 149 across and
  // 20 to 79 upwards.
  for (auto [x, y] : {std::pair{49, 50}, {150, 50}, {100, 19}, {100, 80}})
    EXPECT_EQ(screen.PixelAt(x, y), Pixel(0, 0, 0)) << x << ", " << y;
  EXPECT_TRUE(near.IsVisible());
  EXPECT_FALSE(far.IsVisible());
  // Visibility and the conversions follow the camera at once, without a Step.
  camera->GetObject().SetPosition({30, 0, -10});
  EXPECT_TRUE(far.IsVisible());
  EXPECT_LT(Distance(camera->ScreenToWorld({100, 50}).XY(), {30, 0}), 0.0001f);
  // The view stays ten units high, now on 60 pixels, so a unit has 6 of them. Screen y grows
  // upwards: 30 pixels above the middle are 5 units.
  EXPECT_LT(Distance(camera->ScreenToWorld({100, 80}).XY(), {30, 5}), 0.0001f);
}

TEST_F(DrawTest, MeshRepeatsItsTextureWithoutSeams) {
  auto& mesh = world.Create("waves").Add<MeshRenderer>();
  auto stripes = Texture::Create(64, 64, Texture::Filter::Nearest);
  for (int i = 0; Pixel & pixel : stripes->EditPixels()) pixel = i++ % 64 < 32 ? kRed : kBlue;
  mesh.SetTexture(stripes);
  // The texture repeats every two units, which makes each stripe one unit wide.
  mesh.SetBox({18, 8}, {2, 2});
  world.Step(0.1);
  // The stripes are counted from the middle, not from the left edge: the one from 0 to 1 is red
  // and the leftmost, from -9 to -8, is blue. For negative odd x the remainder is -1, which still
  // chooses blue.
  for (int x = -9; x < 9; ++x) EXPECT_EQ(At(x + 0.5f, 0), x % 2 ? kBlue : kRed) << x;
  // Goes through one column pixel by pixel, across the borders between the repeats.
  for (float y = -3.95f; y < 4; y += 0.1f) EXPECT_EQ(At(0.5f, y), kRed) << y;
  EXPECT_EQ(At(9.5f, 0), kSea);
}

TEST_F(DrawTest, PlainMeshFadesBetweenItsCorners) {
  Show(Plain(kRed, 2000, 1000), {0, 0});
  auto& fog = world.Create("fog").Add<MeshRenderer>();
  fog.SetBox({20, 10}, {1, 1}, {0, 0, 1, 1});
  // Blue thus grows from nothing on the left to full on the right: 1% at -9.8, which leaves red
  // above 240, and half of each colour in the middle.
  fog.corners[0].color.a = fog.corners[2].color.a = 0;  // clear on the left
  world.Step(0.1);
  EXPECT_GT(At(-9.8f, 0).r, 240);
  EXPECT_NEAR(At(0, 0).r, 128, 8);
  EXPECT_NEAR(At(0, 0).b, 128, 8);
  EXPECT_GT(At(9.8f, 0).b, 240);
}

TEST_F(DrawTest, LinesFollowTheirPoints) {
  auto& line = world.Create("line").Add<Line>();
  line.points = {{-4, -2}, {4, -2}, {4, 2}, {-4, 2}};
  // Width and colour run along the length of the line, which is 8 + 4 + 8 = 20 units. Near its
  // start it is almost 2 wide, so 0.7 from its middle is still covered. After 19.5 units it is
  // about 1.03 wide, so 0.3 is covered and 0.8 isn't.
  line.width = {{0, 2}, {1, 1}};
  line.color = {{0, Color{1, 0, 0, 1}}, {0.4f, Color{1, 0, 0, 1}}, {0.5f, Color{0, 0, 1, 1}}};
  line.GetObject().SetPosition({1, 0});
  world.Step(0.1);
  EXPECT_EQ(At(-2.5f, -2.7f), kRed);
  EXPECT_EQ(At(-2.5f, 2.3f), kBlue);
  EXPECT_EQ(At(-2.5f, 2.8f), kSea);  // thinner by now
  EXPECT_EQ(At(-3, 0), kSea);
  // Adds the side from the last point back to the first, which the object's shift puts at x = -3.
  line.isClosed = true;
  world.Step(0.1);
  EXPECT_EQ(At(-3, 0), kBlue);
  // The points now count as world positions, so the object's shift no longer applies and that side
  // moves to x = -4.
  line.inWorld = true;
  world.Step(0.1);
  EXPECT_EQ(At(-4, 0), kBlue);
}

TEST_F(DrawTest, TrailsEndSoonBehindTheirObject) {
  Object& shot = world.Create("shot");
  auto& trail = shot.Add<Trail>();
  trail.width = 1;
  trail.color = Color{1, 0, 0, 1};
  for (float x = -8; x <= 0; x += 0.2f) {  // ten units a second
    shot.SetPosition({x, 0});
    world.Step(0.02);
  }
  // At this speed the spot at -1.5 is 0.15 seconds old and the one at -3 is 0.3, past the life of
  // the trail.
  EXPECT_EQ(At(-1.5f, 0), kRed);
  EXPECT_EQ(At(-3, 0), kSea);
  // Without this the jump to x = 8 would draw a streak across (4, 0). Afterwards only the way from
  // 8 to 8.5 is drawn.
  trail.Clear();
  shot.SetPosition({8, 0});
  world.Step(0.02);
  shot.SetPosition({8.5f, 0});
  world.Step(0.02);
  EXPECT_EQ(At(-1.5f, 0), kSea);
  EXPECT_EQ(At(4, 0), kSea);
  EXPECT_EQ(At(8.2f, 0), kRed);
  // The trail fades with time even while its object stands still.
  world.Step(1);
  EXPECT_EQ(At(8.2f, 0), kSea);
}

TEST_F(DrawTest, ParticlesLiveTheirTime) {
  Object& ship = world.Create("ship");
  auto& sparks = ship.Add<Particles>();
  sparks.sprite = Plain(Pixel());
  // The third particle pushes out the oldest, although that one has most of its 9 seconds left.
  sparks.limit = 2;
  sparks.size = {{0, 2}, {1, 0}};
  const Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};
  sparks.Emit({{-9, 0}, {}, 9, 1, red});  // gives way to the third
  sparks.Emit({{-4, 0}, {2, 0}, 1, 1, red});
  sparks.Emit({{4, 0}, {}, 2, 1, blue});
  // The particles are in world space so far and stay where they are when the ship moves.
  ship.SetPosition({0, 3});
  world.Step(0.5);
  EXPECT_EQ(At(-9, 0), kSea);
  // After half of its life the red one has moved 1 unit to -3 and has shrunk from 2 to 1, so it
  // covers -3.5 to -2.5. Blue lives 2 seconds, is still 1.5 wide and reaches 4.75.
  EXPECT_EQ(At(-3, 0), kRed);
  EXPECT_EQ(At(-3.7f, 0), kSea);  // half as large as it began
  EXPECT_EQ(At(4.6f, 0), kBlue);
  // At 1.1 seconds red is past its life of 1, blue isn't.
  world.Step(0.6);
  EXPECT_EQ(At(-2, 0), kSea);
  EXPECT_EQ(At(4, 0), kBlue);
  sparks.Clear();
  // Positions now count from the ship, which stands at (0, 3), so (4, 0) appears at (4, 3).
  sparks.inWorld = false;
  sparks.rate = 4;
  sparks.make = [&] { return Particles::Particle{{4, 0}, {}, 1, 1, red}; };
  // Four a second give the first particle after 0.25 seconds.
  world.Step(0.3);
  EXPECT_EQ(At(4, 3), kRed);
  // Switching off drops the living particles, which would otherwise last a second. The rate of 0
  // keeps new ones from hiding that.
  sparks.SetEnabled(false);
  sparks.SetEnabled(true);
  sparks.rate = 0;
  world.Step(0.01);
  EXPECT_EQ(At(4, 3), kSea);
}

TEST_F(DrawTest, LargeBoxesAmongTextsFillTheScreen) {
  auto screen = Screen::InMemory(1920, 1080);
  Painter painter(*screen);
  TextLayout text;
  text.SetText("x");
  painter.Begin();
  text.Draw(painter, {}, {});
  painter.Fill({0, 0, 1920, 1080}, {}, {1, 0, 0, 1});
  // The picture is read only after End.
  painter.End();
  for (int y : {0, 500, 1079})
    for (int x : {0, 900, 1919}) EXPECT_EQ(screen->PixelAt(x, y), kRed) << x << ", " << y;
}

TEST_F(DrawTest, ALargeTextureIsDrawnAcrossTheScreen) {
  auto screen = Screen::InMemory(1920, 1080);
  Painter painter(*screen);
  auto halves = Texture::Create(1024, 1024);
  for (int i = 0; Pixel & pixel : halves->EditPixels()) pixel = i++ % 1024 < 512 ? kRed : kBlue;
  const Pixel shade(254, 254, 254);  // boxes of one colour are drawn in another way
  const Vertex corners[] = {{{0, 0}, {}, {0, 0}},
                            {{1920, 0}, shade, {1, 0}},
                            {{1920, 1080}, {}, {1, 1}},
                            {{0, 1080}, shade, {0, 1}}};
  const int triangles[] = {0, 1, 2, 0, 2, 3};
  painter.Begin();
  painter.Tiled(*halves, corners, triangles);
  painter.End();
  int wrong = 0;
  // Compares each pixel from both sides towards the middle, leaving out the four columns from 958
  // to 961, where the two colours may mix.
  for (int y = 0; y < 1080; ++y)
    for (int x = 0; x < 958; ++x)
      wrong += screen->PixelAt(x, y).r < 250 || screen->PixelAt(1919 - x, y).b < 250;
  EXPECT_EQ(wrong, 0);
}

TEST_F(DrawTest, PicturesLargerThanTheViewKeepTheirPlace) {
  auto board = Texture::Create(64, 64, Texture::Filter::Nearest);
  for (int i = 0; Pixel & pixel : board->EditPixels()) {
    pixel = (i % 64 + i / 64) % 2 ? kRed : kBlue;
    ++i;
  }
  Show(Sprite(board, {0.5f, 0.5f}, 0.5f), {});  // a field is two units wide
  // The view is moved by part of a field, by a whole field and by a mixture of both. The fields
  // must stay at their world positions each time.
  for (float shift : {0.f, 0.7f, 2.f, 5.3f}) {
    camera->GetObject().SetPosition({shift, 0, -10});
    world.Step(0.1);
    for (int x = 0; x < 5; ++x)
      for (int y : {-2, -1, 0, 1})
        EXPECT_EQ(At(2.f * float(x) + 1, 2.f * float(y) + 1), (x + y) % 2 ? kRed : kBlue)
            << shift << ": " << x << ", " << y;
  }
}

TEST_F(DrawTest, WorldTextIsDrawnWhereItIsMeasured) {
  auto& text = world.Create("name").Add<WorldText>();
  text.SetText("<#00FF00>HHH</color>");
  text.SetFontSize(40);
  world.Step(0.1);
  Rect bounds = text.TextBounds();
  EXPECT_NEAR(bounds.Center().x, 0, 0.01f);
  EXPECT_GT(bounds.width, 5);
  int inside = 0, outside = 0;
  for (float y = -4.95f; y < 5; y += 0.1f) {
    for (float x = -9.95f; x < 10; x += 0.1f) {
      // The loops visit the middle of each pixel once. The threshold leaves out the faint edges of
      // the letters, and no brighter pixel may lie outside the measured box.
      if (At(x, y).g > 128) ++(bounds.Contains({x, y}) ? inside : outside);
    }
  }
  EXPECT_GT(inside, 500);
  EXPECT_EQ(outside, 0);
}

TEST(TextLayoutTest, FitsItsBox) {
  TextStyle style;
  style.size = 20;
  TextLayout text;
  text.SetText("one two three four five six");
  auto shown = [&] {  // the visible lines, by "|"
    std::string lines;
    for (auto& line : text.Lines()) {
      if (!lines.empty()) lines += "|";
      for (uint32_t i = line.begin; i < line.end; ++i) {
        char32_t c = text.Glyphs()[i].character;
        // Characters beyond ASCII appear as "~", which is how the ellipsis shows up in the
        // expected lines.
        lines += c < 128 ? char(c) : '~';
      }
    }
    return lines;
  };
  struct {
    const char* what;
    Vec2 box;
    bool wrap;
    TextOverflow overflow;
    const char* lines;
  } cases[] = {
      {"wraps at blanks", {100, 0}, true, TextOverflow::Show, "one two |three four |five six"},
      {"shows all", {100, 30}, true, TextOverflow::Show, "one two |three four |five six"},
      {"drops lines", {100, 30}, true, TextOverflow::Truncate, "one two "},
      {"marks the cut", {100, 30}, true, TextOverflow::Ellipsis, "one two~"},
      {"marks a long line", {100, 30}, false, TextOverflow::Ellipsis, "one two~"},
  };
  // At size 20 a height of 30 has room for one line. A break keeps the blank at the end of its
  // line, while the ellipsis takes the blank's place.
  for (auto& c : cases) {
    style.wrap = c.wrap;
    style.overflow = c.overflow;
    text.SetStyle(style);
    text.SetBox(c.box);
    EXPECT_EQ(shown(), c.lines) << c.what;
  }
  text.SetText("mmmmmmmmmmmmmmmm");  // no blank to break at
  // The style of the last case is still set: no wrapping, and an ellipsis for what is too long.
  // The box is high enough for both lines.
  text.SetText("one two three four\nfive");
  text.SetBox({100, 60});
  EXPECT_EQ(shown(), "one two~|five");  // only the line that is too long
  style = {};
  text.SetStyle(style);
  EXPECT_GT(text.Lines().size(), 1u);
  EXPECT_LE(text.TextBounds().width, 100.1f);
  text.SetText("one two three");
  // The two limits let the layout choose the size itself. The check for more than 10 makes sure
  // that it doesn't simply take the smallest.
  style.smallest = 5;
  style.largest = 50;
  text.SetStyle(style);
  text.SetBox({120, 40});
  EXPECT_LE(text.TextBounds().width, 120.1f);
  EXPECT_LE(text.TextBounds().height, 40.1f);
  EXPECT_GT(text.FittedSize(), 10);
}

TEST(TextLayoutTest, ReadsTags) {
  struct {
    const char *text, *shown;
  } cases[] = {
      {"<b>a</b><i>b</i>", "ab"},
      {"<color=#FF0000>a</color><#00FF0080>b</color><color=red>c", "abc"},
      {"a <size=80%>b</size><size=11>c</size> <link=\"id 1\">d</link>", "a bc d"},
      {"&lt;b&gt; 1 < 2 > <unknown> <#12> <", "<b> 1 < 2 > <unknown> <#12> <"},
      {"</b></color></size></link>ok", "ok"},
      {"<b>sunk by \u2068<b>An</b>ne &lt;3\u2069</b>", "sunk by <b>An</b>ne &lt;3"},  // as written
  };
  // Tags may stay open or be closed without having been opened. What isn't a known tag remains as
  // text. Between U+2068 and U+2069 neither tags nor entities are read, and the two marks
  // themselves make no glyphs.
  for (auto& c : cases) {
    TextLayout text;
    text.SetText(c.text);
    std::string shown;
    for (auto& glyph : text.Glyphs()) shown += char(glyph.character);
    EXPECT_EQ(shown, c.shown);
  }
  TextLayout text;
  text.SetText("<b>x</b><link=a>yz</link>");
  // The source counts the characters of the text as given, tags included: 3 for "<b>", 1 for "x",
  // 4 for "</b>" and 8 for "<link=a>" come before the "y".
  EXPECT_EQ(text.Glyphs()[1].source, 16u);
  EXPECT_EQ(text.Links()[size_t(text.Glyphs()[2].link)], "a");
}

TEST_F(DrawTest, SheetsNameTheirFrames) {
  namespace fs = std::filesystem;
  std::string usual = AssetsFolder();
  // The process number keeps test runs at the same time out of each other's folder.
  fs::path folder = fs::path(testing::TempDir()) / ("draw_test_assets" + std::to_string(getpid()));
  fs::create_directories(folder / "resources");
  Show(Plain(kRed, 2000, 500), {0, 2.5f});  // the upper half of the picture
  world.Step(0.1);
  ASSERT_TRUE(Stage::Get().GetScreen()->SavePicture(folder / "resources/sheet.png"));
  std::ofstream(folder / "resources/sheet.json")
      << R"({"pixelsPerUnit": 50, "frames": {"top": {"rect": [0, 0, 200, 50], "pivot": [0.5, 0]},
             "bottom": {"rect": [0, 50, 100, 50]}}})";
  SetAssetsFolder(folder);
  Sprite top = Sprites::Load("sheet", "top"), bottom = Sprites::Load("sheet", "bottom");
  // Top comes before bottom, so the set isn't sorted by name.
  EXPECT_EQ(Sprites::LoadSet("sheet"), (std::vector{top, bottom}));
  EXPECT_FALSE(Sprites::Load("sheet", "middle"));
  // The usual folder is back before the next ASSERT, which would leave the test and take the
  // changed setting into later ones. The sprites are examined after the files are gone, so they
  // must hold their pixels themselves.
  SetAssetsFolder(usual);
  fs::remove_all(folder);
  ASSERT_TRUE(top && bottom);
  // 200 x 50 pixels at 50 to a unit are 4 x 1 units, and the pivot in the middle of the lower edge
  // puts the left side at -2 and the bottom at 0.
  EXPECT_EQ(top->Box(), (Rect{-2, 0, 4, 1}));
  EXPECT_EQ(bottom->Size(), (Vec2{2, 1}));
  EXPECT_EQ(top->texture->Pixels()[size_t(top->pixels.y) * 200], kRed);
  EXPECT_EQ(bottom->texture->Pixels()[size_t(bottom->pixels.y) * 200], kSea);
}

TEST(SpriteTest, HeadlessWorldsKeepOnlyTheName) {
  World world;
  WorldScope scope(world);
  Sprite sprite = Sprites::Load("World/no such picture", "up1");
  // The picture doesn't exist, yet a headless world gives a sprite that can be compared by path
  // and name. A drawn world needs the pixels, so there the same call gives nothing.
  ASSERT_TRUE(sprite);
  EXPECT_EQ(sprite->path, "World/no such picture");
  EXPECT_EQ(sprite->name, "up1");
  EXPECT_EQ(sprite, Sprites::Load("World/no such picture", "up1"));
  EXPECT_FALSE(sprite->texture);
  World drawn(WorldSetup{false});
  WorldScope other(drawn);
  EXPECT_FALSE(Sprites::Load("World/no such picture", "up1"));
}

}  // namespace
