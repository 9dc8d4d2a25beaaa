/*
 * Three controls hold a value and show it through the objects they point to: a mark switched on or
 * off, or parts placed by their anchors. A press or drag is turned into a fraction along the
 * parent of the moving part, then into a value, which goes through the same setter that other code
 * calls. The setters return early when nothing changes, and otherwise store the value, update the
 * parts and signal last, so a listener finds the control already up to date. `grip` carries the
 * offset from a press to the drags that follow.
 */
#include "engine/ui/value_controls.h"

#include <algorithm>
#include <cmath>

#include "engine/fields.h"

static const Registered<Toggle> toggle;
static const Registered<Slider> slider;
static const Registered<Scrollbar> scrollbar;

void Toggle::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("on", on);
  field("mark", mark);
}

void Toggle::OnCreate() {
  FindPart(*this, "Checkmark", mark);
  if (mark) mark->SetActive(on);
}

void Toggle::SetOn(bool value, bool notify) {
  if (on == value) return;
  on = value;
  if (mark) mark->SetActive(on);
  if (notify) changed(on);
}

void Toggle::OnPointerClick(const PointerEvent& event) {
  if (event.button == PointerButton::Left && IsInteractable()) SetOn(!on);
}

void Slider::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("min", min);
  field("max", max);
  field("whole", whole);
  field("value", value);
  field("vertical", vertical);
  field("fill", fill);
  field("handle", handle);
}

void Slider::OnCreate() {
  FindPart(*this, "Fill", fill);
  FindPart(*this, "Handle", handle);
  // The stored value may not fit the stored range, so it is limited before the parts are placed.
  // Nobody is notified of this.
  value = Allowed(value);
  Place();
}

float Slider::Allowed(float next) const {
  // std::clamp needs its limits in order, hence the inner max: with min 5 and max 2 every value
  // becomes 5.
  next = std::clamp(next, min, std::max(min, max));
  return whole ? std::round(next) : next;
}

void Slider::SetValue(float next, bool notify) {
  next = Allowed(next);
  if (next == value) return;
  value = next;
  Place();
  if (notify) changed(value);
}

void Slider::SetRange(float low, float high) {
  if (low == min && high == max) return;
  min = low;
  max = high;
  SetValue(value);
  // SetValue places the parts only when the value changes, but the same value can lie elsewhere in
  // a new range: 5 is at 0.5 in 0 to 10 and at 0.25 in 0 to 20.
  Place();
}

void Slider::SetWhole(bool next) {
  whole = next;
  SetValue(value);
}

// Anchors are fractions of the parent, so the parts follow it when it is resized.
static void PlaceAlong(RectTransform& part, bool vertical, float low, float high) {
  Vec2 from = part.AnchorMin(), to = part.AnchorMax();
  (vertical ? from.y : from.x) = low;
  (vertical ? to.y : to.x) = high;
  part.SetAnchors(from, to);
}

void Slider::Place() {
  // An empty range counts as 0 rather than dividing by zero. In 10 to 20 the value 15 gives 0.5:
  // the fill spans 0 to 0.5 and both handle anchors sit at 0.5.
  const float at = max > min ? (value - min) / (max - min) : 0;
  if (fill) PlaceAlong(*fill, vertical, 0, at);
  if (handle) PlaceAlong(*handle, vertical, at, at);
}

// Where a point of the screen lies along a rectangle, as a fraction.
static float FractionAlong(const Object& line, bool vertical, Vec2 screen) {
  const RectFrame frame = RectFrame::Of(line);
  // The point is taken back into the rectangle's own coordinates, so 50 units from the low edge of
  // a 200 wide box gives 0.25. Points outside give less than 0 or more than 1, which the setters
  // limit.
  const Vec2 at = frame.toScreen.Inverse()(screen) - frame.box.Min();
  const float size = vertical ? frame.box.height : frame.box.width;
  return size > 0 ? (vertical ? at.y : at.x) / size : 0;
}

// Anchors are fractions of the part's parent, so the pointer must be measured along that same
// parent.
static const Object& LineOf(const Ref<RectTransform>& part, const Object& otherwise) {
  const Object* parent = part ? part->GetObject().Parent() : nullptr;
  return parent ? *parent : otherwise;
}

void Slider::OnPointerDown(const PointerEvent& event) {
  Selectable::OnPointerDown(event);
  if (event.button != PointerButton::Left || !IsInteractable()) return;
  // A press beside the middle of the handle doesn't move it.
  const float at = max > min ? (value - min) / (max - min) : 0;
  const bool onHandle = handle && handle->Contains(event.position);
  // With the handle at 0.5, a press on it at 0.53 leaves a grip of 0.03, which OnDrag takes off
  // again. Beside the handle the grip is 0 and the value jumps to the press.
  grip = onHandle ? FractionAlong(LineOf(handle, GetObject()), vertical, event.position) - at : 0;
  OnDrag(event);
}

void Slider::OnPointerUp(const PointerEvent& event) {
  Selectable::OnPointerUp(event);
  released();
}

void Slider::OnDrag(const PointerEvent& event) {
  if (event.button != PointerButton::Left || !IsInteractable()) return;
  const Object& line = LineOf(handle ? handle : fill, GetObject());
  SetValue(min + (FractionAlong(line, vertical, event.position) - grip) * (max - min));
}

void Scrollbar::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("value", value);
  field("size", size);
  field("handle", handle);
}

void Scrollbar::OnCreate() {
  FindPart(*this, "Handle", handle);
  Place();
}

void Scrollbar::SetValue(float next, bool notify) {
  next = std::clamp(next, 0.f, 1.f);
  if (next == value) return;
  value = next;
  Place();
  if (notify) changed(value);
}

void Scrollbar::SetSize(float next) {
  next = std::clamp(next, 0.02f, 1.f);
  if (next == size) return;
  size = next;
  Place();
}

void Scrollbar::Place() {
  // Only 1 - size is left to travel: size 0.2 and value 1 place the handle from 0.8 to 1.
  if (handle) PlaceAlong(*handle, true, value * (1 - size), value * (1 - size) + size);
}

float Scrollbar::ValueUnder(Vec2 screen) const {
  const float low = FractionAlong(LineOf(handle, GetObject()), true, screen) - grip;
  // Place in reverse: a pointer at 0.7 with grip 0.1 and size 0.2 gives 0.6 / 0.8 = 0.75. A handle
  // that fills the bar has no way to go, so the value stays.
  return size < 1 ? low / (1 - size) : value;
}

// Gripped where it was taken; a press beside the handle brings its middle there.
void Scrollbar::OnPointerDown(const PointerEvent& event) {
  Selectable::OnPointerDown(event);
  if (event.button != PointerButton::Left || !IsInteractable()) return;
  const float at = FractionAlong(LineOf(handle, GetObject()), true, event.position);
  const float low = value * (1 - size);
  // At value 0.5 and size 0.2 the handle covers 0.4 to 0.6. A press at 0.45 keeps the value; one
  // at 0.9 puts the low end at 0.8 and the value at 1.
  grip = at >= low && at <= low + size ? at - low : size / 2;
  SetValue(ValueUnder(event.position));
}

void Scrollbar::OnDrag(const PointerEvent& event) {
  if (event.button == PointerButton::Left && IsInteractable()) SetValue(ValueUnder(event.position));
}
