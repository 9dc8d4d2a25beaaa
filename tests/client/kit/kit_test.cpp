/*
 * Tries the window kit on a small shop: tabs, lists, tips, dragging, dialogs and translation. Each
 * test gets its own assets folder, world and open shop. Tests change the shop's stock or send
 * mouse, touch and key input, let StepFor run the frames, and then read texts and places from the
 * objects. The input, the dialog and the language are shared by the whole process.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "client/kit/dialog.h"
#include "client/kit/drag_panel.h"
#include "client/shell/localization_manager.h"
#include "engine/input.h"
#include "engine/resources.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/ui.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "trial_shop.h"

// Built before the tests run, so that the component is known by the time the template trial_shop
// is instantiated.
static const Registered<TrialShop> registered;

namespace {

// A player in front of an open shop, on a screen of 1920 x 1080 pixels.
class KitTest : public testing::Test {
 protected:
  KitTest() {
    namespace fs = std::filesystem;
    fs::create_directories(folder);
    // The templates are copied so that the trial shop can lie beside them without changing the
    // real folder. The paths are relative, so the tests must be started from the root of the
    // project.
    fs::copy("assets/templates", folder / "templates", fs::copy_options::recursive);
    fs::copy("tests/client/kit/trial_shop.json", folder / "templates");
    // The target must be absolute, because a relative one would be looked up from the temporary
    // folder.
    fs::create_directory_symlink(fs::absolute("assets/resources"), folder / "resources");
    // Has to come before OpenShop, which loads its template from this folder.
    SetAssetsFolder(folder);
    window = OpenShop();
    shop = window->Get<TrialShop>();
    shop->stock[0] = {{"30", "30 Pound Cannon", "CannonIcons/cannon_small", "Gold", 300},
                      {"50", "50 Pound Cannon", "CannonIcons/cannon_medium", "Loot", 3000}};
    // Ships cost 900 to 9,000, and ten of them make a list long enough to scroll.
    for (int i = 1; i <= 10; ++i)
      shop->stock[1].push_back(
          {Concat(i), Concat("Elite ", i), Concat("EliteIcons/elite_", i), "Anne", 900 * i});
    StepFor(0.1);
  }
  ~KitTest() override {
    SetAssetsFolder({});
    // The next test of this process uses the same folder name, and copying onto files left there
    // would fail.
    std::filesystem::remove_all(folder);
  }

  Window* OpenShop() {
    Object& canvas = world.Create("ShopCanvas");
    canvas.Add<Canvas>();
    auto* made = world.Instantiate(*world.Template("trial_shop"), &canvas).Get<Window>();
    made->Open();
    return made;
  }
  void StepFor(double seconds) {
    // 0.001 is taken off so that rounding in the summed time can't add a frame: 0.1 s is 6 frames
    // of 1/60 s, and the loop ends once 0.099 is passed.
    for (double end = world.time + seconds - 0.001; world.time < end;) world.Step(1 / 60.0);
  }

  // Gives null if no active row shows the ware.
  Object* Row(const std::string& ware) {  // that shows it now
    for (Object* row : window->GetObject().FindBelow("Content")->Children())
      if (row->IsActive() && Read(*row, "Name") == ware) return row;
    return nullptr;
  }
  static std::string Read(Object& object, const char* part) {
    return WithoutMarks(object.FindBelow(part)->GetBelow<Text>(true)->GetText());
  }
  std::string Status() { return Read(window->GetObject(), "StatusText"); }
  static Vec2 MiddleOf(Object* object) {
    return object->Get<RectTransform>()->ScreenBounds().Center();
  }

  void Click(Object* object) {
    input.Click(MiddleOf(object));
    StepFor(0.05);
  }
  void Tap(Object* object, double seconds = 0.05) {
    input.TouchDown(1, MiddleOf(object));
    StepFor(seconds);
    input.TouchUp(1, MiddleOf(object));
    StepFor(0.05);
  }
  void Press(int key) {
    input.Press(key);
    input.Release(key);
    StepFor(0.05);
  }

  // The process id keeps test programs that run side by side out of each other's folder.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("tidewake-kit" + std::to_string(getpid()));
  World world{WorldSetup{.headless = false}};
  // Comes after the world, which has to exist before the scope and outlive it.
  WorldScope scope{world};
  Input& input = Input::Get();
  Ref<Window> window;
  Ref<TrialShop> shop;
};

TEST_F(KitTest, AShopWorksByMouseAndByTouch) {
  for (auto press : {std::function([&](Object* object) { Click(object); }),
                     std::function([&](Object* object) { Tap(object); })}) {
    // Set anew for each way of pressing. The cannon for 300 leaves 700, too little for the first
    // ship at 900, so both refusals and one purchase are seen.
    shop->gold = 1000;
    press(window->GetObject().FindBelow("TabCannons"));
    press(Row("50 Pound Cannon")->FindBelow("BuyBtn"));
    EXPECT_EQ(Status(), "Not enough gold/pearls!");
    press(Row("30 Pound Cannon")->FindBelow("BuyBtn"));
    EXPECT_EQ(Status(), "Bought 30 Pound Cannon");
    press(window->GetObject().FindBelow("TabShips"));
    EXPECT_FALSE(Row("30 Pound Cannon"));
    press(Row("Elite 1")->FindBelow("BuyBtn"));
    EXPECT_EQ(Status(), "Not enough gold/pearls!");
    EXPECT_EQ(shop->gold, 700);
    StepFor(4.1);
    EXPECT_EQ(Status(), "");
  }
}

TEST_F(KitTest, RowsStayWithTheirItems) {
  shop->Get<Tabs>()->Choose(1);
  StepFor(0.1);
  // The shop counts here how often it fills a row. Half a second without change must not add to
  // it.
  shop->filled = 0;
  StepFor(0.5);
  EXPECT_EQ(shop->filled, 0);

  auto& ships = shop->stock[1];
  auto& scroll = *window->GetObject().GetBelow<ScrollView>();
  scroll.SetPosition(0.5f);
  StepFor(0.1);
  Object* row = Row("Elite 6");
  const Vec2 place = MiddleOf(row);
  for (Vec2 pointer : {place, Vec2()}) {  // on that row, or elsewhere
    input.MoveMouse(pointer);
    StepFor(0.1);
    shop->filled = 0;
    // Two fills are due: the new ware, and the one at index 3 whose price changes, which is Elite
    // 3 in the first round and Elite 2 in the second. The id is the new size, 11 and then 12, so
    // it is never there twice.
    ships.insert(ships.begin(), {Concat(ships.size() + 1), "New", "", "Anne", 1});
    ships[3].price += 5;
    StepFor(0.1);
    EXPECT_EQ(shop->filled, 2);
    // The same object must still show Elite 6 at the same place, although the list has grown above
    // it.
    EXPECT_EQ(Row("Elite 6"), row);
    EXPECT_LT(Distance(MiddleOf(row), place), 1);
  }
  ships.clear();
  StepFor(0.1);
  EXPECT_TRUE(window->GetObject().FindBelow("EmptyState")->IsActive());
}

TEST_F(KitTest, TipsGoWithWhatTheyBelongTo) {
  Object& tip = *world.FindAny("Tooltips")->Child("Panel");
  Object* row = Row("50 Pound Cannon");
  input.MoveMouse(MiddleOf(row));
  StepFor(0.1);
  EXPECT_EQ(Read(tip, "Title") + ": " + Read(tip, "Body"), "50 Pound Cannon: Sold by Loot");
  // The ware under the pointer goes while the pointer rests, and its tip must go too.
  shop->stock[0].pop_back();
  StepFor(0.1);
  EXPECT_FALSE(tip.IsActive());

  input.TouchDown(1, MiddleOf(Row("30 Pound Cannon")));
  // A finger has to stay for a tip: after 0.2 s there is none yet, after 0.5 s there is.
  StepFor(0.2);
  EXPECT_FALSE(tip.IsActive());
  StepFor(0.3);
  EXPECT_TRUE(tip.IsActive());
  input.TouchUp(1, {});
  input.MoveMouse({});
  StepFor(0.1);
  EXPECT_FALSE(tip.IsActive());

  Object& everywhere = world.Create("Everywhere", window->GetObject().Parent());
  everywhere.Add<RectTransform>().Fill();
  everywhere.Add<Image>();
  everywhere.Add<Tooltip>().SetTip([] { return Tip{"Sea", "Wide and deep", {}}; });
  for (Vec2 corner : {Vec2{1, 1}, {1919, 1}, {1919, 1079}, {1, 1079}}) {
    input.MoveMouse(corner);
    StepFor(0.1);
    ASSERT_TRUE(tip.IsActive());
    const Rect box = tip.Get<RectTransform>()->ScreenBounds();
    // The part within the screen equals the whole box only if nothing of it sticks out.
    EXPECT_EQ(box.Intersection({0, 0, 1920, 1080}), box);
  }
}

TEST_F(KitTest, EscapeClosesTheWindowInFront) {
  Ref<Window> second = OpenShop();
  // Moved aside so that the lower left corner of the first window is free to click. That click
  // brings it in front of the second, which was opened later.
  second->Get<RectTransform>()->SetAnchoredPosition({900, 0});
  StepFor(0.1);
  input.Click(window->Get<RectTransform>()->ScreenBounds().Min() + Vec2{20, 20});
  StepFor(0.1);
  Press(Key::Escape);
  EXPECT_FALSE(window->IsOpen());
  EXPECT_TRUE(second->IsOpen());
  Press(Key::Escape);
  EXPECT_FALSE(second->IsOpen());

  window->Open();
  Object& popup = world.Instantiate(*world.Template("panel"), &window->GetObject());
  popup.Add<Window>();
  // Clicking the outer window raises it, and the window inside it must be raised along with it.
  Click(window->GetObject().FindBelow("TabShips"));
  EXPECT_GT(popup.Get<Canvas>()->order, window->Get<Canvas>()->order) << "what belongs to it";

  second->Open();
  // Called as if the connection had ended, which closes every window.
  NetClient::Current().disconnected("");
  EXPECT_FALSE(window->IsOpen() || second->IsOpen());
}

TEST_F(KitTest, DraggedWindowsCanBeDraggedBack) {
  auto drag = [&](Vec2 from, Vec2 to) {
    input.MoveMouse(from);
    input.Press(Key::Mouse0);
    StepFor(0.05);
    input.MoveMouse(to);
    StepFor(0.05);
    input.Release(Key::Mouse0);
    StepFor(0.05);
  };
  auto frame = [&] { return window->Get<RectTransform>()->ScreenBounds(); };
  // A point in the strip at the top, 60 below the edge. It is worked out at each call, as the
  // window moves.
  auto top = [&] { return frame().At({0.5f, 1}) - Vec2{0, 60}; };
  const Rect start = frame();
  drag(frame().Center(), {100, 100});
  EXPECT_EQ(frame(), start) << "not by its strip";
  // However far the window is pulled past a corner, about 120 by 40 of its strip must stay in
  // view; the limits leave 1 for rounding. Taking it by the middle of that piece shows that it can
  // be brought back, and sets it up for the next corner.
  for (Vec2 corner : {Vec2{-2000, -2000}, {4000, -2000}, {4000, 4000}, {-2000, 4000}}) {
    drag(top(), corner);
    const Rect strip{frame().x, frame().y + frame().height - 90, frame().width, 90};
    const Rect seen = strip.Intersection({0, 0, 1920, 1080});
    EXPECT_GE(seen.width, 119);
    EXPECT_GE(seen.height, 39);
    drag(seen.Center(), {960, 800});
  }
  const Vec2 place = frame().Center();
  window->Close();
  Ref<Window> next = OpenShop();  // as after a restart
  StepFor(0.1);
  // The new window opens where the old one was closed, so the place outlives the window.
  EXPECT_LT(Distance(next->Get<RectTransform>()->ScreenBounds().Center(), place), 1);
}

TEST_F(KitTest, DialogsAnswerOnceAndEndWithWhoAsks) {
  Dialog& dialog = Dialog::Shared();
  // Collects what the callbacks say. Questions that are cancelled or lose their asker must add
  // nothing, so neither "yes" nor "!" may turn up.
  std::string answers;
  auto part = [&](const char* name) { return dialog.GetObject().FindBelow(name); };
  dialog.Ask(*shop, "Sell it?", [&] { answers += "yes "; });
  StepFor(0.1);
  Click(part("Cancel"));
  EXPECT_FALSE(dialog.IsOpen());

  dialog.AskAmount(*shop, "How many?", 25, [&](int amount) { answers += Concat(amount, " "); });
  StepFor(0.1);
  EXPECT_EQ(Read(dialog.GetObject(), "Count"), "25/25");
  // The click lands in the middle of the slider: half of 25 is 12.5, shown as 13.
  Click(part("Slider"));
  EXPECT_EQ(Read(dialog.GetObject(), "Count"), "13/25");
  Click(part("Confirm"));
  dialog.AskText(*shop, "Your name?", 5, [&](auto& name) { answers += name; });
  StepFor(0.1);
  // The limit of 5 cuts this to "Heron".
  input.Type("Heron's");
  Press(Key::Return);
  EXPECT_EQ(answers, "13 Heron");

  dialog.AskText(*shop, "Your name?", 5, [&](auto&) { answers += "!"; });
  StepFor(0.1);
  Press(Key::Escape);
  EXPECT_FALSE(dialog.IsOpen());
  dialog.Ask(*shop, "Sell it?", [&] { answers += "!"; });
  StepFor(0.1);
  // The question belongs to the shop, so closing the shop's window ends it without an answer.
  window->Close();
  StepFor(0.1);
  EXPECT_FALSE(dialog.IsOpen());
  EXPECT_EQ(answers, "13 Heron");
}

TEST_F(KitTest, AQuestionAfterANoticeHasRoomForBothAnswers) {
  Dialog& dialog = Dialog::Shared();
  dialog.Tell(*shop, "Sold!");
  StepFor(0.1);
  // The same dialog is used again straight after the notice, so the layout of the notice must not
  // linger: both buttons get equal widths.
  dialog.Ask(*shop, "Another one?", [] {});
  StepFor(0.1);
  const auto widthOf = [&](const char* part) {
    return dialog.GetObject().FindBelow(part)->Get<RectTransform>()->Size().x;
  };
  EXPECT_NEAR(widthOf("Cancel"), widthOf("Confirm"), 0.1f);
}

TEST_F(KitTest, APlayerCalledGoldStaysGold) {
  auto& language = LocalizationManager::EnsureExists();
  Text& sentence = *world.Create("Sentence").Add<Text>().Get<Text>();
  // "Gold" is a name here, but also a word that has translations; AsWritten marks it as a name.
  const std::string sunk = Concat("You have sunk ", AsWritten("Gold"), "!");
  LocalizationManager::Show(sentence, sunk);
  std::set<std::string> wordings;
  for (const char* code : {"en", "it", "de", "fr", "tr", "br", "pt", "pl", "es"}) {
    language.SetLanguage(code, false);
    StepFor(0.2);
    Object* row = Row(Read(*window->GetObject().FindBelow("Content")->Children()[2], "Name"));
    ASSERT_TRUE(row);
    EXPECT_EQ(Read(*row, "Seller"), "Gold") << code;
    for (const std::string& text : {sentence.GetText(), LocalizationManager::T(sunk)}) {
      EXPECT_NE(text.find(AsWritten("Gold")), text.npos) << code << ": " << text;
      wordings.insert(text);
    }
  }
  // Two texts go in for each of nine languages. Nine different ones mean that the label and T()
  // agree in each language and that no two languages share a wording.
  EXPECT_EQ(wordings.size(), 9u);
}

}  // namespace
