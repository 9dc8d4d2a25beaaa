/*
 * Moves a content up and down behind its viewport. The wheel, drags and the bar all end in MoveTo,
 * which keeps the offset between 0 and what is hidden. No offset is stored: it is measured from
 * the two rectangles each time. OnLateUpdate lets a thrown content run on, adjusts the bar and
 * then reports a changed position.
 */
#include "engine/ui/scroll_view.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/fields.h"
#include "engine/world.h"

static const Registered<ScrollView> registered;

static void ReadField(const Json& json, ScrollView::Bar& bar) {
  const std::string name = json.AsText();
  if (name == "Always")
    bar = ScrollView::Bar::Always;
  else if (name == "HideWhenIdle")
    bar = ScrollView::Bar::HideWhenIdle;
  else if (name == "HideAndWiden")
    bar = ScrollView::Bar::HideAndWiden;
  else
    throw std::runtime_error("unknown name " + name);
}

void ScrollView::Fields(FieldVisitor& field) {
  field("content", content);
  field("viewport", viewport);
  field("scrollbar", scrollbar);
  field("bar", bar);
  field("sensitivity", sensitivity);
  field("inertia", inertia);
}

void ScrollView::OnCreate() {
  FindPart(*this, "Content", content);
  // The content has to be found first, since its parent serves as the viewport.
  if (!viewport && content) viewport = content->GetObject().Parent()->Get<RectTransform>();
  if (!scrollbar) scrollbar = GetObject().GetBelow<Scrollbar>(true);
  if (scrollbar) scrollbar->changed.Add(*this, [this](float value) { SetPosition(value); });
}

float ScrollView::Hidden() const {
  return content && viewport ? std::max(content->Size().y - viewport->Size().y, 0.f) : 0;
}

float ScrollView::Offset() const {
  if (!content || !viewport) return 0;
  const Rect box = content->Box();
  // The content's top edge goes by way of the screen into the viewport's units, so their pivots
  // and anchors may differ. Equal top edges give 0.
  const Vec2 top = viewport->ToLocal(content->ToScreen({box.x, box.y + box.height}));
  return top.y - (viewport->Box().y + viewport->Box().height);
}

void ScrollView::MoveTo(float offset) {
  const float by = std::clamp(offset, 0.f, Hidden()) - Offset();
  // Steps of a hundredth of a unit or less are dropped, so rounding does not move the content
  // every frame.
  if (content && std::abs(by) > 0.01f)
    content->SetAnchoredPosition(content->AnchoredPosition() + Vec2{0, by});
}

float ScrollView::Position() const {
  const float hidden = Hidden();
  // With 200 units hidden and an offset of 50 this is 0.75. Content that fits counts as being at
  // the top, which also avoids a division by zero.
  return hidden > 0 ? std::clamp(1 - Offset() / hidden, 0.f, 1.f) : 1;
}

void ScrollView::SetPosition(float position) {
  speed = 0;
  MoveTo((1 - position) * Hidden());
}

static float UnitsPerPixel(const RectTransform& rect) {
  const float scale = RectFrame::Of(rect.GetObject()).toScreen.y.Length();
  return scale > 0 ? 1 / scale : 0;
}

void ScrollView::OnBeginDrag(const PointerEvent&) {
  dragging = true;
  speed = 0;
}

void ScrollView::OnDrag(const PointerEvent& event) {
  if (!viewport) return;
  const float by = event.movement.y * UnitsPerPixel(*viewport);
  MoveTo(Offset() + by);
  const float frame = float(std::max(GetWorld().deltaTime, 0.001));
  // Smooths the speed over several events: steady moves of 10 units in 0.02 seconds are 500 a
  // second, and the speed goes 0, 200, 320 towards that.
  speed = speed * 0.6f + by / frame * 0.4f;
}

void ScrollView::OnEndDrag(const PointerEvent&) {
  dragging = false;
  if (!inertia) speed = 0;
}

void ScrollView::OnScroll(const PointerEvent& event) {
  speed = 0;
  MoveTo(Offset() - event.scroll * sensitivity);
}

void ScrollView::OnLateUpdate() {
  if (GetWorld().headless) return;
  const float passed = float(GetWorld().deltaTime);
  if (dragging) {
    speed *= std::exp(-10 * passed);  // a finger that rests before it lifts throws nothing
  } else if (speed != 0) {
    // A thrown content keeps a tenth of its speed after each second, whatever the frame rate.
    speed *= std::pow(0.1f, passed);
    if (std::abs(speed) < 5) speed = 0;
  }
  // Runs during a drag as well, so that a content that has shrunk comes back within its limits.
  MoveTo(Offset() + (dragging ? 0 : speed * passed));
  ShowBar();
  const float position = Position();
  // shownPosition starts at -1, outside the range of Position, so the first update always reports.
  if (position == shownPosition) return;
  shownPosition = position;
  changed(position);
}

void ScrollView::ShowBar() {
  if (!scrollbar || !viewport) return;
  const float hidden = Hidden(), height = viewport->Size().y;
  const bool needed = bar == Bar::Always || hidden > 0.5f;
  scrollbar->GetObject().SetActive(needed);
  // The handle's share is the visible part: 300 of 500 units give 0.6.
  scrollbar->SetSize(height / std::max(height + hidden, 1.f));
  scrollbar->SetValue(Position(), false);
  if (bar != Bar::HideAndWiden) return;
  auto* track = scrollbar->Get<RectTransform>();
  const float widen = needed || !track ? 0 : track->Size().x;
  // Only the difference to the last widening is added. A hidden bar 20 wide adds 20 once, then 0,
  // and takes 20 back when it returns.
  viewport->SetOffsets(viewport->OffsetMin(), viewport->OffsetMax() + Vec2{widen - widenedBy, 0});
  widenedBy = widen;
}
