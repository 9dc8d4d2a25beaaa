/*
 * One box per world shows the tip of whichever Tooltip lies under the pointer. After each frame's
 * updates it looks for that Tooltip, fills the panel when another one is found, and moves the
 * panel along with the pointer. A Tooltip only holds its texts or the function that makes them,
 * and asks the box to fill again when they change.
 */
#include "client/kit/tooltip.h"

#include <algorithm>

#include "client/kit/element.h"
#include "client/view/mobile_input.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

static const Registered<Tooltip> registered;
static const Registered<ClearOfTips> registeredMark;

namespace {

constexpr float widestText = 400;           // units
constexpr float besidePointer = 24;         // units
constexpr double fingerRestsFor = 0.35;     // seconds until a finger asks
constexpr float restingFingerMovesBy = 10;  // pixels

}  // namespace

// The one box that shows them all.
class TooltipBox : public Component {
 public:
  static TooltipBox& Shared();

  void OnCreate() override;
  void OnLateUpdate() override;
  // A tip that isn't on the screen needs nothing here: it is asked for its content when it
  // appears.
  void Refresh(const Tooltip& changed) {
    if (shown == &changed) Fill();
  }

 private:
  Tooltip* UnderPointer();
  void Fill();
  void Place();

  Ref<Tooltip> shown;
  Ref<Tooltip> pressed;  // silent until the pointer leaves it
  Ref<RectTransform> panel;
  Ref<RectTransform> clear;  // what the tip may not cover, or none
  Vec2 touchedAt;
  double touchedSince = 0;
};

static const Registered<TooltipBox> registeredBox;

TooltipBox& TooltipBox::Shared() {
  static const PerWorld<Ref<TooltipBox>> box;
  if (!*box) {
    World& world = World::Current();
    *box = world.Instantiate(*world.Template("tooltip")).Get<TooltipBox>();
  }
  return **box;
}

void TooltipBox::OnCreate() { panel = GetObject().Child("Panel")->Get<RectTransform>(); }

Tooltip* TooltipBox::UnderPointer() {
  // A new touch, or one that has moved over 10 pixels from touchedAt, starts the wait again. A
  // finger that comes down at 2.0 seconds and rests gets its tip at about 2.35.
  const auto& touches = Input::Get().Touches();
  if (!touches.empty()) {
    const Touch& finger = touches.front();
    const double now = GetWorld().time;
    if (finger.phase == Touch::Phase::Began ||
        Distance(finger.position, touchedAt) > restingFingerMovesBy) {
      touchedAt = finger.position;
      touchedSince = now;
    }
    if (now < touchedSince + fingerRestsFor) return nullptr;
  }
  if (Ui::Get().IsDragging(MobileInput::Pointer())) return nullptr;
  // Climbs from the part that was hit to its parents, so a label inside a card finds the card's
  // tip. The Tooltip is looked for before the Selectable, so a button with its own tip still shows
  // it.
  for (Object* at = Ui::Get().TargetUnder(MobileInput::Pointer()); at; at = at->Parent()) {
    if (auto* tooltip = at->Get<Tooltip>()) return tooltip;
    if (at->Get<Selectable>()) break;  // a button of a card is no question about the card
  }
  return nullptr;
}

void TooltipBox::OnLateUpdate() {
  Tooltip* wanted = UnderPointer();
  // A press hides the tip of what was pressed, and it stays hidden while the pointer finds the
  // same Tooltip. Finding another one, or none, ends that.
  if (Input::Get().WentDown(Key::Mouse0))
    pressed = wanted;
  else if (pressed != wanted)
    pressed = nullptr;
  if (pressed) wanted = nullptr;
  if (!(shown == wanted)) {
    shown = wanted;
    if (shown) Fill();
    panel->GetObject().SetActive(bool(shown));
  }
  if (shown) Place();
}

void TooltipBox::Fill() {
  const auto* bar = shown->GetObject().GetAbove<ClearOfTips>();
  clear = bar ? bar->Get<RectTransform>() : nullptr;
  const Tip tip = shown->GetTip();
  const Element box(panel->GetObject());
  box("Picture").Show(bool(tip.picture)).Picture(tip.picture);
  const Element texts = box("Texts");
  float width = 0;
  for (auto [name, text] : {std::pair("Title", &tip.title), std::pair("Body", &tip.text)}) {
    const Element line = texts(name).Show(!text->empty()).Say(*text);
    if (!text->empty()) width = std::max(width, line.Get<Text>()->PreferredSize(0).x);
  }
  // The wider of the two texts sets the width, up to the limit: 250.3 becomes 251, and 520 becomes
  // 400.
  texts.Get<RectTransform>()->SetSizeDelta({std::min(std::ceil(width), widestText), 0});
  // Place reads the panel's size, which must already fit the new texts.
  LayoutGroup::LayOutNow();
}

// Below the pointer where there is room, and never under a finger.
void TooltipBox::Place() {
  const Rect screen = Input::Get().SafeArea();
  const RectFrame frame = RectFrame::Of(panel->GetObject());
  const float scale = frame.toScreen.y.Length();
  const Vec2 size = frame.box.Size() * scale, pointer = MobileInput::PointerPosition();
  const float gap = besidePointer * scale;
  // Without a bar to spare, this is a strip of no width that reaches one gap above and below the
  // pointer.
  const Rect kept = clear ? clear->ScreenBounds() : Rect{pointer.x, pointer.y - gap, 0, 2 * gap};
  const bool isBelow = !MobileInput::HasTouch() && kept.y - size.y >= screen.y;
  // The corner is the box's upper left one, with y upwards. For a pointer at y 500, a gap of 24
  // and a box 100 high, it lies at 476 below the pointer or at 624 above it, where the box ends at
  // 524.
  Vec2 corner{pointer.x + gap, isBelow ? kept.y : kept.Max().y + size.y};
  // The inner max and min keep the lower limit from exceeding the upper one, which clamp requires.
  // A box larger than the screen then shows its left and upper edges.
  corner.x = std::clamp(corner.x, screen.x, std::max(screen.x, screen.x + screen.width - size.x));
  corner.y = std::clamp(corner.y, std::min(screen.y + size.y, screen.y + screen.height),
                        screen.y + screen.height);
  panel->SetScreenPosition(corner);
}

void Tooltip::Fields(FieldVisitor& field) {
  field("title", title);
  field("text", text);
}

void Tooltip::OnCreate() {
  // Makes the box before the first tip is wanted, since it is the box that looks for tips.
  if (!GetWorld().headless) TooltipBox::Shared();
}

void Tooltip::SetTip(std::function<Tip()> next) {
  tip = std::move(next);
  Refresh();
}

void Tooltip::Refresh() {
  if (IsRunning()) TooltipBox::Shared().Refresh(*this);
}
