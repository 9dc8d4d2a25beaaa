/*
 * Moves a window with the pointer and keeps hold of a part by which it can be moved again.
 * OnBeginDrag decides whether the press counts and notes the offset, OnDrag applies it, and
 * OnEndDrag stores the place if `remembered` names it; OnCreate reads that place back.
 * KeepWithinReach runs after each move and on each late update, so a changed screen is dealt with
 * too.
 */
#include "client/kit/drag_panel.h"

#include <algorithm>

#include "client/kit/way_inside.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/rect_transform.h"
#include "engine/world.h"

static const Registered<DragPanel> registered;

static constexpr Vec2 leastInSight{120, 40};  // units of the window

void DragPanel::Fields(FieldVisitor& field) {
  field("dragOnlyFromTop", dragOnlyFromTop);
  field("topDragHeight", topDragHeight);
  field("dragHandle", dragHandle);
  field("alwaysWhole", alwaysWhole);
  field("remembered", remembered);
}

void DragPanel::SetTopOnlyDrag(bool enabled, float topHeight) {
  dragOnlyFromTop = enabled;
  // At least 1, so that a strip remains to take hold of.
  topDragHeight = std::max(topHeight, 1.f);
}

void DragPanel::OnCreate() {
  const KeyValueStore& settings = GetWorld().settings;
  if (remembered.empty()) return;
  auto& window = *Get<RectTransform>();
  const Vec2 place = window.AnchoredPosition();
  // The present place is the default, so a window without a stored one stays where it is.
  window.SetAnchoredPosition({settings.GetFloat(remembered + "_PosX", place.x),
                              settings.GetFloat(remembered + "_PosY", place.y)});
}

Vec2 DragPanel::InParent(Vec2 screen) const {
  return RectFrame::Of(*GetObject().Parent()).toScreen.Inverse()(screen);
}

Rect DragPanel::Grip() const {
  if (dragHandle) return dragHandle->ScreenBounds();
  const RectFrame frame = RectFrame::Of(GetObject());
  Rect grip = frame.box;
  if (dragOnlyFromTop && topDragHeight < grip.height) {
    // y grows upwards: in a window 400 high, a strip of 56 begins at 344.
    grip.y += grip.height - topDragHeight;
    grip.height = topDragHeight;
  }
  return frame.toScreen.BoxAround(grip);
}

void DragPanel::OnBeginDrag(const PointerEvent& event) {
  // The place of the press counts, not where the pointer has got to when the drag begins.
  canDrag = event.button == PointerButton::Left && Grip().Contains(event.pressPosition);
  // Kept in the parent's units, like the anchored position, so the window does not jump to the
  // pointer.
  dragOffset = Get<RectTransform>()->AnchoredPosition() - InParent(event.pressPosition);
}

void DragPanel::OnDrag(const PointerEvent& event) {
  if (!canDrag) return;
  Get<RectTransform>()->SetAnchoredPosition(InParent(event.position) + dragOffset);
  KeepWithinReach();
}

void DragPanel::OnEndDrag(const PointerEvent&) {
  // Ends the drag in any case; one that was refused stores nothing.
  if (!std::exchange(canDrag, false) || remembered.empty()) return;
  const Vec2 place = Get<RectTransform>()->AnchoredPosition();
  KeyValueStore& settings = GetWorld().settings;
  settings.SetFloat(remembered + "_PosX", place.x);
  settings.SetFloat(remembered + "_PosY", place.y);
  settings.Save();
}

void DragPanel::KeepWithinReach() {
  if (GetWorld().headless) return;
  // Turns window units into pixels: at a scale of 1.5, 120 by 40 become 180 by 60.
  const Vec2 least = leastInSight * RectFrame::Of(GetObject()).toScreen.y.Length();
  const Rect room = Input::Get().SafeArea();
  const Vec2 way =
      alwaysWhole ? WayInside(alwaysWhole->ScreenBounds(), room) : WayInside(Grip(), room, least);
  if (way == Vec2()) return;
  auto& window = *Get<RectTransform>();
  // The way is in screen pixels, so it is added to the screen position and not to the anchored
  // one.
  window.SetScreenPosition(window.ScreenPosition() + way);
}
