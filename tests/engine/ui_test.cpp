/*
 * Drives the user interface with simulated mouse, touch and keyboard input and checks events, hit
 * tests, layout and the ready-made controls. UiTest builds a world with one canvas, and the tests
 * put boxes or copies of templates on it. Input is given first, and a Step then works through it
 * in order, so several actions may share one frame. Small receiver components append what reaches
 * them to one shared string, which Happened steps for, returns and empties. The last test runs
 * without a screen and checks that only the data is kept.
 */
#include <gtest/gtest.h>

#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/ui/canvas.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

namespace {

// Shared by all receivers, so it also shows the order between different objects. The fixture's
// constructor clears it, so no test sees the events of the one before.
std::string happened;  // "name.event " for each event, in order

void Note(const Component& where, const char* event) {
  happened += where.GetObject().name + "." + event + " ";
}

struct Hovers : Component, HoverReceiver {
  void OnPointerEnter(const PointerEvent&) override { Note(*this, "enter"); }
  void OnPointerExit(const PointerEvent&) override { Note(*this, "exit"); }
};
struct Clicks : Component, PressReceiver, ClickReceiver {
  void OnPointerDown(const PointerEvent&) override { Note(*this, "down"); }
  void OnPointerUp(const PointerEvent&) override { Note(*this, "up"); }
  void OnPointerClick(const PointerEvent&) override { Note(*this, "click"); }
};
struct Drags : Component, DragReceiver, DropReceiver {
  void OnBeginDrag(const PointerEvent&) override { Note(*this, "begin"); }
  void OnDrag(const PointerEvent&) override { Note(*this, "drag"); }
  void OnEndDrag(const PointerEvent&) override { Note(*this, "end"); }
  void OnDrop(const PointerEvent& event) override {
    // Names the dragged object too, as in "shelf.drop:list".
    Note(*this, ("drop:" + event.dragged->name).c_str());
  }
};

// A window of 1920 x 1080 pixels; one unit is one pixel, counted from the lower left corner.
class UiTest : public testing::Test {
 protected:
  UiTest() {
    happened.clear();
    canvas = &world.Create("canvas");
    canvas->Add<Canvas>();
  }
  // With anchors and pivot at the lower left corner, the box is simply an offset from the parent's
  // lower left corner and a size. The Image gives the pointer something to hit.
  RectTransform& Box(const std::string& name, Rect box, Object* parent = nullptr) {
    Object& object = world.Create(name, parent ? parent : canvas);
    auto& rect = object.Add<RectTransform>();
    rect.SetAnchors({0, 0});
    rect.SetPivot({0, 0});
    rect.SetAnchoredPosition(box.Min());
    rect.SetSizeDelta(box.Size());
    object.Add<Image>();
    return rect;
  }
  // The name must be that of a template in the assets folder, since Template gives nullptr for
  // others and the result is used at once. Anchors and pivot are set as in Box, so position is the
  // lower left corner.
  Object& FromTemplate(const char* name, Vec2 position) {
    Object& object = world.Instantiate(*world.Template(name), canvas);
    auto& rect = *object.Get<RectTransform>();
    rect.SetAnchors({0, 0});
    rect.SetPivot({0, 0});
    rect.SetAnchoredPosition(position);
    return object;
  }
  static Vec2 MiddleOf(const Object& object) {
    return object.Get<RectTransform>()->ScreenBounds().Center();
  }
  void Step() { world.Step(0.02); }
  // Steps before it reads, so it returns the events of the input given since the last Step, and
  // leaves the string empty for the next check.
  std::string Happened() {
    Step();
    return std::exchange(happened, "");
  }

  World world{WorldSetup{false}};
  WorldScope scope{world};
  Input& input = Input::Get();
  Object* canvas;
};

TEST_F(UiTest, EventsGoToTheNearestReceiverInOrder) {
  Object& list = Box("list", {0, 0, 400, 400}).GetObject();
  list.Add<Drags>();
  Object& card = Box("card", {0, 0, 100, 100}, &list).GetObject();
  card.Add<Clicks>();
  card.Add<Hovers>();
  // Has no receiver of its own. It covers the card at 20, 20, so what hits it must travel up to
  // the card.
  Box("picture", {10, 10, 50, 50}, &card);
  Object& shelf = Box("shelf", {500, 0, 100, 100}).GetObject();
  shelf.Add<Drags>();
  shelf.Add<Hovers>();

  input.MoveMouse({20, 20});
  EXPECT_EQ(Happened(), "card.enter ");
  input.MoveMouse({550, 50});
  EXPECT_EQ(Happened(), "card.exit shelf.enter ");

  input.Click({20, 20});
  EXPECT_EQ(Happened(), "shelf.exit card.enter card.down card.up card.click ");
  // The card takes presses but not drags, so the press goes to the card and the drag to the list
  // around it. Once the pointer leaves, the card gets its up without a click. The shelf hears of
  // the drop before the list hears of the end.
  input.Press(Key::Mouse0);
  input.MoveMouse({300, 300});  // off the card: no click, and the list takes the drag
  input.MoveMouse({550, 50});
  input.Release(Key::Mouse0);
  EXPECT_EQ(Happened(),
            "card.down card.exit card.up list.begin list.drag shelf.enter list.drag "
            "shelf.drop:list list.end ");

  input.MoveMouse({50, 50});
  input.Press(Key::Mouse0);
  // Three pixels are too few to begin a drag, so the list gets nothing and the card still gets its
  // click.
  input.MoveMouse({53, 50});  // an unsteady hand still clicks
  input.Release(Key::Mouse0);
  EXPECT_EQ(Happened(), "shelf.exit card.enter card.down card.up card.click ");

  input.TouchDown(7, {50, 50});
  EXPECT_EQ(Happened(), "card.down ");
  // Each finger is a pointer with its own number, and 7 is the one put down above.
  EXPECT_TRUE(Ui::Get().IsPointerOver(7));
  input.TouchUp(7, {50, 50});
  EXPECT_EQ(Happened(), "card.up card.click ");
}

TEST_F(UiTest, TopmostTargetFollowsCanvasesAndClips) {
  // The name of the topmost object at a point, or nothing if none is hit. Hits come sorted with
  // the topmost first.
  auto top = [&](Vec2 at) {
    const auto hits = Ui::Get().HitsAt(at);
    return hits.empty() ? "" : hits[0]->name;
  };
  Object& low = Box("low", {0, 0, 100, 100}).GetObject();
  Box("late", {0, 0, 100, 100});
  // Later siblings lie above earlier ones.
  EXPECT_EQ(top({50, 50}), "late");
  Object& raised = Box("raised", {0, 0, 100, 100}, &low).GetObject();
  // A child is drawn with its parent, so being newer doesn't lift it over late. Only a canvas of
  // its own with a higher order does that.
  EXPECT_EQ(top({50, 50}), "late");
  auto& ownCanvas = raised.Add<Canvas>();
  ownCanvas.order = 5;
  EXPECT_EQ(top({50, 50}), "raised");
  ownCanvas.takesPointer = false;
  EXPECT_EQ(top({50, 50}), "late");
  world.Destroy(&raised);

  Object& window = Box("window", {200, 0, 100, 100}).GetObject();
  window.Add<Mask>();
  Box("content", {0, 0, 100, 300}, &window);
  EXPECT_EQ(top({250, 50}), "content");
  // Content reaches up to 300, but the mask cuts it off at the window's 100, and what is cut off
  // can't be hit.
  EXPECT_EQ(top({250, 150}), "");
  // The group counts for everything below it as well, so neither the window nor its content is hit
  // now.
  window.Add<CanvasGroup>().blocksPointer = false;
  EXPECT_EQ(top({250, 50}), "");

  // The left half of the picture is transparent.
  auto& image = *Box("ring", {400, 0, 100, 100}).Get<Image>();
  image.sprite = Sprite(Texture::Create(2, 1, {Pixel(0, 0, 0, 0), Pixel(0, 0, 0)}));
  // Without a threshold the whole rectangle counts, transparent or not.
  EXPECT_EQ(top({410, 50}), "ring");
  image.alphaThreshold = 0.1f;
  // Two pixels are stretched over 100 units, so 410 falls on the transparent one and 490 on the
  // opaque one.
  EXPECT_EQ(top({410, 50}), "");
  EXPECT_EQ(top({490, 50}), "ring");
}

// The popup closes within the press itself. In that Step the pointer must still count as over the
// interface, or the world would take the same press for its own. One Step later it no longer does.
TEST_F(UiTest, WorldLearnsOfAPressOnWhatThePressCloses) {
  Object& popup = Box("popup", {0, 0, 100, 100}).GetObject();
  Ui::Get().pressed.Add(popup.Add<Clicks>(), [&](const PointerEvent&) { popup.SetActive(false); });
  input.MoveMouse({50, 50});
  input.Press(Key::Mouse0);
  Step();
  EXPECT_FALSE(popup.IsActive());
  EXPECT_TRUE(Ui::Get().IsPointerOver());
  Step();
  EXPECT_FALSE(Ui::Get().IsPointerOver());
}

TEST_F(UiTest, RectanglesFollowAnchorsPivotScaleAndCanvas) {
  auto& outer = Box("outer", {100, 200, 400, 300});
  auto& inner = Box("inner", {0, 0, 0, 0}, &outer.GetObject());
  // The anchors span the full width and the upper half of outer: x from 100 to 500 and y from 350
  // to 500. The offsets move the corners to 100 + 10, 350 + 20 and 500 - 30, 500 - 40.
  inner.SetAnchors({0, 0.5f}, {1, 1});
  inner.SetOffsets({10, 20}, {-30, -40});
  EXPECT_EQ(inner.ScreenBounds(), Rect::Between({110, 370}, {470, 460}));
  inner.SetSize({100, 50});  // the pivot is its lower left corner
  EXPECT_EQ(inner.ScreenBounds(), (Rect{110, 370, 100, 50}));
  inner.SetScreenPosition({5, 6});
  EXPECT_EQ(inner.ScreenPosition(), (Vec2{5, 6}));

  outer.GetObject().SetLocalScale({2, 2, 1});
  // Size is measured in the object's own units and ignores the parent's scale; ScreenBounds
  // includes it.
  EXPECT_EQ(inner.Size(), (Vec2{100, 50}));
  EXPECT_EQ(inner.ScreenBounds().Size(), (Vec2{200, 100}));
  EXPECT_EQ(inner.ToLocal(inner.ToScreen({7, 8})), (Vec2{7, 8}));
  outer.GetObject().SetLocalScale({});
  EXPECT_TRUE(Ui::Get().HitsAt({110, 210}).empty());
  outer.GetObject().SetLocalScale({1, 1, 1});

  auto& scaler = *canvas->Get<Canvas>();
  scaler.referenceSize = {960, 1080};
  // A match of 0 goes by the width alone: 1920 / 960 = 2, so all of outer's numbers double. The
  // height would have given 1.
  scaler.match = 0;
  EXPECT_EQ(outer.ScreenBounds(), (Rect{200, 400, 800, 600}));
}

TEST_F(UiTest, ListsArrangeOnlyWhatChanged) {
  Object& list = Box("list", {0, 0, 200, 500}).GetObject();
  LayoutGroup::Settings settings;
  settings.margins = {10, 20, 10, 20};
  settings.spacing = 5;
  settings.controlWidth = settings.expandWidth = true;
  list.Add<VerticalLayout>().SetSettings(settings);
  list.Add<ContentSizeFitter>();
  RectTransform* rows[3];
  for (auto& row : rows) row = &Box("row", {0, 0, 50, 40}, &list);
  LayoutGroup::LayOutNow();
  // Margins, three rows and two gaps: 20 + 3 * 40 + 2 * 5 + 20 = 170. The width stays as it was.
  EXPECT_EQ(list.Get<RectTransform>()->Size(), (Vec2{200, 170}));
  // The last row stands on the lower margin and is stretched to 200 - 10 - 10 = 180.
  EXPECT_EQ(rows[2]->ScreenBounds(), (Rect{10, 20, 180, 40}));

  // Moving a row is no reason to arrange the list again. The next real change, a row switched off,
  // puts this one back in its place.
  rows[2]->SetAnchoredPosition({77, 0});  // by hand: stays
  Step();
  EXPECT_EQ(rows[2]->AnchoredPosition(), (Vec2{77, 0}));
  rows[0]->GetObject().SetActive(false);
  Step();
  // An inactive row takes no room and no gap: 20 + 2 * 40 + 5 + 20 = 125. With a single row it is
  // 80.
  EXPECT_EQ(list.Get<RectTransform>()->Size(), (Vec2{200, 125}));
  EXPECT_EQ(rows[2]->ScreenBounds(), (Rect{10, 20, 180, 40}));
  world.Destroy(&rows[1]->GetObject());
  Step();
  EXPECT_EQ(list.Get<RectTransform>()->Size(), (Vec2{200, 80}));

  // Room that is left goes by weight, room that lacks comes from what may shrink.
  Object& line = Box("line", {0, 0, 300, 50}).GetObject();
  settings = {};
  settings.controlWidth = true;
  line.Add<HorizontalLayout>().SetSettings(settings);
  RectTransform* parts[2];
  for (int i : {0, 1}) {
    parts[i] = &Box("part", {0, 0, 0, 50}, &line);
    auto& wish = parts[i]->GetObject().Add<LayoutElement>();
    wish.preferred.x = 100;
    if (i == 0) wish.minimum.x = 20;
    if (i == 1) wish.flexible.x = 1;
  }
  LayoutGroup::LayOutNow();
  // Both parts want 100 of the 300. The 100 left over go to part 1, the only one with a flexible
  // weight, which makes it 200 wide.
  EXPECT_EQ(parts[1]->ScreenBounds(), (Rect{100, 0, 200, 50}));
  line.Get<RectTransform>()->SetSize({150, 50});
  LayoutGroup::LayOutNow();
  // Now 50 are missing. Part 0 may shrink to 20 and gives all of them, ending at 50, while part 1
  // names no minimum and keeps its preferred 100.
  EXPECT_EQ(parts[1]->ScreenBounds(), (Rect{50, 0, 100, 50}));
}

TEST_F(UiTest, FieldTakesWhatIsTyped) {
  Object& object = FromTemplate("input", {100, 100});
  auto& field = *object.Get<InputField>();
  // The three callbacks share one string, marked = for changed, ! for submitted and . for ended,
  // so that their order can be checked too.
  std::string log;
  field.changed.Add(field, [&](const std::string& text) { log += "=" + text; });
  field.submitted.Add(field, [&](const std::string& text) { log += "!" + text; });
  field.ended.Add(field, [&](const std::string& text) { log += "." + text; });

  // Typed before the field has the focus, so it must not turn up in the text.
  input.Type("nobody listens");
  input.Click(MiddleOf(object));
  input.Type("bob");
  Step();
  EXPECT_EQ(Ui::Get().FocusedField(), &field);
  EXPECT_FALSE(field.placeholder->GetObject().IsActive());
  input.Press(Key::Home);
  input.Press(Key::Right);
  input.Type("ë");
  input.Press(Key::Backspace);
  input.Press(Key::Delete);
  input.Press(Key::Return);
  Step();
  // Home and Right put the caret behind the first b. Then ë goes in, Backspace takes it out and
  // Delete removes the o. Return submits first and ends the edit after that.
  EXPECT_EQ(log, "=bob=bëob=bob=bb!bb.bb");
  EXPECT_EQ(Ui::Get().FocusedField(), nullptr);
  EXPECT_TRUE(Ui::Get().IsTyping());  // or the game would take the same Return
  Step();
  EXPECT_FALSE(Ui::Get().IsTyping());

  log.clear();
  field.SetText("", false);
  // The limit counts UTF-16 units: a is one and the first emoji two, which fills the three.
  field.characterLimit = 3;
  field.Focus();
  field.Type("a😀😀");  // the second would be cut in half
  EXPECT_EQ(field.GetText(), "a😀");
  field.SetText("", false);
  field.wholeNumber = true;
  field.Type("-1x2-3");
  // Only digits pass, so both minus signs and the x are dropped.
  EXPECT_EQ(field.GetText(), "123");

  // Copied, and pasted twice over itself, within one frame of a slow machine.
  field.wholeNumber = false;
  // 0 means no limit; the six characters expected below would not fit otherwise.
  field.characterLimit = 0;
  input.Press(Key::LeftControl);
  for (int key : {'a', 'c', 'v', 'v'}) {
    input.Press(key);
    input.Release(key);
  }
  input.Release(Key::LeftControl);
  Step();
  // The first paste replaces the selected text with itself, the second adds another copy behind
  // it. That works only if each key acts on the result of the one before, although all of them
  // arrive in one Step.
  EXPECT_EQ(field.GetText(), "123123");
  field.SetText("123");

  // An edit ends before the click elsewhere.
  log.clear();
  Object& button = FromTemplate("button", {600, 100});
  button.Get<Button>()->clicked.Add(field, [&] { log += "click"; });
  input.Click(MiddleOf(button));
  Step();
  // The field loses the focus and reports its end first, so a button's action can rely on the
  // finished text.
  EXPECT_EQ(log, ".123click");
}

TEST_F(UiTest, ControlsLightUpUnderThePointer) {
  Stage::Get().Open(Screen::InMemory(300, 100));
  canvas->Get<Canvas>()->referenceSize = {};
  for (const char* name : {"button", "tab", "slot", "close"}) {
    Object& control = FromTemplate(name, {50, 20});
    // Adds up the colours of the control's pixels after moving the pointer. The ten Steps, 0.2
    // seconds in all, give the change of colour time to finish.
    auto brightness = [&](Vec2 pointer) {
      input.MoveMouse(pointer);
      for (int i = 0; i < 10; ++i) Step();
      const Rect box = control.Get<RectTransform>()->ScreenBounds();
      double sum = 0;
      for (float y = box.y; y < box.Max().y; ++y)
        for (float x = box.x; x < box.Max().x; ++x) {
          const Pixel pixel = Stage::Get().GetScreen()->PixelAt(int(x), int(y));
          sum += pixel.r + pixel.g + pixel.b;
        }
      return sum;
    };
    const double resting = brightness({0, 0});
    // The control must get more than a tenth brighter under the pointer and then return to exactly
    // the sum it had at rest.
    EXPECT_GT(brightness(MiddleOf(control)), resting * 1.1) << name;
    EXPECT_EQ(brightness({0, 0}), resting) << name;
    world.Destroy(&control);
  }
}

// The button's own callback destroys the panel that holds it. The Ref must read as empty at once,
// still inside the callback, and the second click of the same frame must find nothing there.
TEST_F(UiTest, AClickMayEndItsOwnButton) {
  Object& panel = Box("panel", {0, 0, 400, 400}).GetObject();
  const Ref<Object> button = FromTemplate("button", {100, 100});
  button->SetParent(&panel);
  // The callback is added in the name of a component on the canvas, which outlives the panel.
  auto& listener = canvas->Add<Hovers>();
  int clicks = 0;
  button->Get<Button>()->clicked.Add(listener, [&] {
    ++clicks;
    world.Destroy(&panel);
    EXPECT_FALSE(button);
  });
  // Taken now, because the button is gone by the time the second click is handled.
  const Vec2 place = MiddleOf(*button);
  input.Click(place);
  input.Click(place);
  Step();
  EXPECT_EQ(clicks, 1);
  EXPECT_FALSE(Ui::Get().IsPointerOver(kMousePointer));
}

TEST_F(UiTest, CaretStandsWhereTheMouseClicked) {
  Object& object = FromTemplate("input", {100, 100});
  auto& field = *object.Get<InputField>();
  field.SetText("a long text that goes far beyond the right end of its little box");
  // Just inside the left end of the box, where the text begins.
  const Vec2 left = object.Get<RectTransform>()->ScreenBounds().Min() + Vec2{13, 20};
  input.Click(left);
  input.Type("<");
  Step();
  EXPECT_EQ(field.GetText()[0], '<');
  // Moving to the end shifts the long text to the left in its little box. The same place then lies
  // over a later letter, so the caret must follow what is shown there and not go to the front
  // again.
  input.Press(Key::End);
  Step();
  input.Click(left);  // the text has moved, so something else is there now
  input.Type(">");
  Step();
  EXPECT_GT(field.GetText().find('>'), 10u);
}

// The first click into a number field selects everything, so 5 replaces the 0, even if the mouse
// moves 3 pixels during the press. Once the field has the focus, a click places the caret: 2 goes
// in front of the 5.
TEST_F(UiTest, AClickIntoANumberSelectsAll) {
  Object& object = FromTemplate("input", {100, 100});
  auto& field = *object.Get<InputField>();
  field.wholeNumber = true;
  field.SetText("0");
  const Vec2 left = object.Get<RectTransform>()->ScreenBounds().Min() + Vec2{13, 20};
  input.MoveMouse(left);
  input.Press(Key::Mouse0);
  input.MoveMouse(left + Vec2{3, 0});  // no hand is still
  input.Release(Key::Mouse0);
  input.Type("5");
  Step();
  EXPECT_EQ(field.GetText(), "5");
  input.Click(left);  // a second one puts the caret
  input.Type("2");
  Step();
  EXPECT_EQ(field.GetText(), "25");
}

TEST_F(UiTest, ControlsChangeAndNotifyOnce) {
  Object& object = FromTemplate("slider", {100, 100});
  auto& slider = *object.Get<Slider>();
  slider.SetRange(5, 60);
  slider.SetWhole(true);
  std::vector<float> values;
  slider.changed.Add(slider, [&](float value) { values.push_back(value); });
  // The handle's parent is the line it slides along.
  const Rect line = slider.handle->GetObject().Parent()->Get<RectTransform>()->ScreenBounds();
  input.MoveMouse(line.At({0.5f, 0.5f}));
  input.Press(Key::Mouse0);
  input.MoveMouse(line.At({2, 0.5f}));
  input.Release(Key::Mouse0);
  Step();
  // The middle of 5 to 60 is 32.5, which becomes 33 as a whole number. A pointer far beyond the
  // end is held at 60.
  EXPECT_EQ(values, (std::vector<float>{33, 60}));
  slider.SetValue(60);
  slider.SetValue(10, false);
  // Setting the value it already has tells nobody, and neither does a change made with false.
  EXPECT_EQ(values.size(), 2u);
  EXPECT_EQ(slider.Value(), 10);

  Object& toggle = FromTemplate("toggle", {100, 200});
  int changes = 0;
  toggle.Get<Toggle>()->changed.Add(slider, [&](bool) { ++changes; });
  input.Click(MiddleOf(toggle));
  Step();
  EXPECT_TRUE(toggle.Get<Toggle>()->mark->IsActive());
  // Switches off all controls below the canvas, so the second click on the toggle must not count.
  canvas->Add<CanvasGroup>().interactable = false;
  input.Click(MiddleOf(toggle));
  Step();
  EXPECT_EQ(changes, 1);

  world.Destroy(canvas->Get<CanvasGroup>());
  Object& menu = FromTemplate("dropdown", {100, 600});
  auto& dropdown = *menu.Get<Dropdown>();
  dropdown.SetOptions({"English", "Deutsch", "Polski"});
  input.Click(MiddleOf(menu));
  Step();
  ASSERT_TRUE(dropdown.IsOpen());
  // Child 3 is the third option, so the options begin at child 1.
  input.Click(MiddleOf(*menu.FindBelow("_List")->Children()[3]));
  Step();
  EXPECT_EQ(dropdown.label->GetText(), "Polski");
  EXPECT_FALSE(dropdown.IsOpen());
  input.Click(MiddleOf(menu));
  Step();
  // A click outside the list closes it without a choice.
  input.Click({1900, 10});
  Step();
  EXPECT_FALSE(dropdown.IsOpen());
}

TEST_F(UiTest, ScrollViewStaysWithinItsContent) {
  Object& object = FromTemplate("scroll", {100, 100});
  auto& view = *object.Get<ScrollView>();
  // Without inertia the content stops where the wheel leaves it, so the distances below are exact.
  view.inertia = false;
  Object& content = view.content->GetObject();
  Object& first = Box("first", {0, 0, 100, 300}, &content).GetObject();
  Step();
  EXPECT_FALSE(view.scrollbar->GetObject().IsActive());
  Box("second", {0, 0, 100, 294}, &content);
  Step();
  EXPECT_TRUE(view.scrollbar->GetObject().IsActive());
  // 1 is the top and 0 the bottom.
  EXPECT_FLOAT_EQ(view.Position(), 1);
  // The bar shows which share of the content is visible. Half way down moves the content by 150
  // below, so 300 are hidden and, with a bar of one half, the whole is 600 high: the two boxes'
  // 594 and 6 that the content adds itself.
  EXPECT_FLOAT_EQ(view.scrollbar->Size(), 0.5f);

  const float top = MiddleOf(first).y;
  input.MoveMouse(MiddleOf(object));
  input.Turn(-2);
  Step();
  EXPECT_FLOAT_EQ(MiddleOf(first).y, top + 2 * view.sensitivity);
  // Far more than there is to scroll, so the view must stop at the bottom.
  input.Turn(-100);
  Step();
  EXPECT_FLOAT_EQ(view.Position(), 0);
  view.SetPosition(0.5f);
  EXPECT_FLOAT_EQ(MiddleOf(first).y, top + 150);
  world.Destroy(&first);
  Step();
  Step();
  // What remains fits the view again, so the position must return to the top instead of staying
  // beyond the end.
  EXPECT_FLOAT_EQ(view.Position(), 1);
}

// A world made without settings is headless. Positions and texts must still be stored and
// readable, since other code may use them, and the label must keep its 3, 4 although its parent
// has a layout.
TEST(UiHeadless, KeepsItsDataAndLaysNothingOut) {
  World world;
  WorldScope scope(world);
  Object& canvas = world.Create("canvas");
  canvas.Add<Canvas>();
  canvas.Add<VerticalLayout>();
  Object& label = world.Create("label", &canvas);
  label.Add<RectTransform>().SetAnchoredPosition({3, 4});
  label.Add<Text>().SetText("Tidewake");
  label.SetActive(false);
  world.Step(0.02);
  // The label is inactive and is found all the same.
  EXPECT_EQ(world.FindInScene("label"), &label);
  EXPECT_EQ(label.Get<Text>()->GetText(), "Tidewake");
  EXPECT_EQ(label.Get<RectTransform>()->AnchoredPosition(), (Vec2{3, 4}));
}

}  // namespace
