/*
 * Works out where the rectangles of the user interface lie and how they reach the screen. A
 * RectPlace, read from JSON or changed by the setters, becomes through RectFrame::Inside a box
 * around its pivot and a transform to pixels. RectFrame::Of does this from the root canvas down to
 * the object asked for. No frame is kept, so each question walks the parents again. SetPlace tells
 * the layout when a size or an anchor has changed.
 */
#include "engine/ui/rect_transform.h"

#include <stdexcept>

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/world.h"

static const Registered<RectTransform> registered;

void RectPlace::SetOffsets(Vec2 min, Vec2 max) {
  // The size must be set first, as the position is worked out from it. With min (10, 20), max
  // (-10, -20) and a centred pivot the size becomes (-20, -40) and the position (0, 0).
  sizeDelta = max - min;
  position = min + Vec2{sizeDelta.x * pivot.x, sizeDelta.y * pivot.y};
}

RectPlace RectPlace::Filling() { return {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {0, 0}}; }

// "TopLeft" is a point; "Fill", "FillTop" stretch along what they don't name.
static void ReadAnchorName(const std::string& whole, RectPlace& place) {
  // Each word found is cut off the front, so the order counts: "TopLeft" is read, but "LeftTop"
  // leaves "Top" over and throws.
  std::string_view name = whole;
  auto take = [&](std::string_view word) {
    const bool found = name.starts_with(word);
    if (found) name.remove_prefix(word.size());
    return found;
  };
  const bool fills = take("Fill"), top = take("Top"), bottom = take("Bottom");
  const bool left = take("Left"), right = take("Right");
  if (!name.empty() && name != "Center") throw std::runtime_error("unknown anchor " + whole);
  auto side = [](bool low, bool high) { return low ? 0 : high ? 1 : 0.5f; };
  place.anchorMin = place.anchorMax = place.pivot = {side(left, right), side(bottom, top)};
  // "FillTop" keeps both y anchors at 1 and stretches x from 0 to 1, with the pivot at (0.5, 1).
  if (fills && !left && !right) place.anchorMin.x = 0, place.anchorMax.x = 1;
  if (fills && !top && !bottom) place.anchorMin.y = 0, place.anchorMax.y = 1;
}

void ReadField(const Json& json, RectPlace& place) {
  if (const Json anchor = json["anchor"]; anchor.IsList()) {
    auto at = [&](int i) { return float(anchor[i].AsNumber()); };
    place.anchorMin = place.anchorMax = {at(0), at(1)};
    if (anchor.Size() > 2) place.anchorMax = {at(2), at(3)};
  } else if (!anchor.IsMissing()) {
    ReadAnchorName(anchor.AsText(), place);
  }
  if (const Json pivot = json["pivot"]; !pivot.IsMissing()) ReadField(pivot, place.pivot);
  if (const Json size = json["size"]; !size.IsMissing()) ReadField(size, place.sizeDelta);
  if (const Json at = json["position"]; !at.IsMissing()) ReadField(at, place.position);
  const Json margins = json["margins"];
  auto margin = [&](int i) { return margins.IsMissing() ? 0 : float(margins[i].AsNumber()); };
  RectPlace stretched = place;
  // Margins count inwards from left, top, right and bottom, hence the signs and the index 3 for
  // the lower edge. [10, 5, 20, 15] on a filled parent with a centred pivot gives size (-30, -20)
  // and position (-5, 5). The pivot must have been read by now.
  stretched.SetOffsets({margin(0), margin(3)}, {-margin(2), -margin(1)});
  for (float Vec2::*axis : {&Vec2::x, &Vec2::y}) {
    // Along a stretched axis the margins replace what "position" and "size" said, with 0 where no
    // margins are given.
    if (place.anchorMin.*axis == place.anchorMax.*axis) continue;
    place.position.*axis = stretched.position.*axis;
    place.sizeDelta.*axis = stretched.sizeDelta.*axis;
  }
}

RectFrame RectFrame::Inside(const Object& child) const {
  // An object without a RectTransform counts as filling its parent, so the chain of frames does
  // not break at it.
  static const RectPlace filling = RectPlace::Filling();
  const RectTransform* transform = child.Get<RectTransform>();
  const RectPlace& place = transform ? transform->Place() : filling;
  const Vec2 low = box.At(place.anchorMin), room = box.At(place.anchorMax) - low;
  const Vec2 size = room + place.sizeDelta;
  // In a parent box of (-100, -50, 200, 100), a filling place with sizeDelta (-20, -10) gets room
  // (200, 100), size (180, 90) and, centred, the pivot at (0, 0). Its own box is then (-90, -45,
  // 180, 90).
  const Vec2 at = low + Vec2{room.x * place.pivot.x, room.y * place.pivot.y} + place.position;
  return {{-size.x * place.pivot.x, -size.y * place.pivot.y, size.x, size.y},
          toScreen * Affine::Place(at, child.LocalRotation(), child.LocalScale().XY())};
}

RectFrame RectFrame::Of(const Object& object) {
  if (const Canvas* canvas = object.Get<Canvas>(); canvas && canvas->IsRoot()) {
    const Vec2 screen = Input::Get().ScreenSize();
    Rect area = canvas->insideSafeArea ? Input::Get().SafeArea() : Rect{0, 0, screen.x, screen.y};
    area.height -= canvas->freeAbove;
    const float scale = canvas->PixelsPerUnit();
    // From here on lengths are canvas units: 1920 pixels at a scale of 2 are 960 units, centred on
    // the area.
    const Vec2 size = area.Size() / scale;
    return {{-size.x / 2, -size.y / 2, size.x, size.y},
            Affine::Place(area.Center(), 0, {scale, scale})};
  }
  return (object.Parent() ? Of(*object.Parent()) : RectFrame{}).Inside(object);
}

Vec2 RectTransform::OffsetMin() const {
  return place.position -
         Vec2{place.sizeDelta.x * place.pivot.x, place.sizeDelta.y * place.pivot.y};
}
Vec2 RectTransform::OffsetMax() const { return OffsetMin() + place.sizeDelta; }

void RectTransform::SetPlace(const RectPlace& next) {
  const RectPlace before = place;
  if (before == next) return;
  place = next;
  // A new pivot or position alone leaves the size as it is, so the layout is not troubled.
  if (before.sizeDelta != next.sizeDelta || before.anchorMin != next.anchorMin ||
      before.anchorMax != next.anchorMax)
    LayoutGroup::MarkChanged(GetObject());
}

void RectTransform::SetAnchors(Vec2 min, Vec2 max) {
  RectPlace next = place;
  next.anchorMin = min;
  next.anchorMax = max;
  SetPlace(next);
}
// The position stays, so the rectangle shifts: at a sizeDelta of 100, going from pivot 0.5 to 0
// moves the left edge by 50 to the right.
void RectTransform::SetPivot(Vec2 pivot) { place.pivot = pivot; }
void RectTransform::SetAnchoredPosition(Vec2 position) { place.position = position; }
void RectTransform::SetSizeDelta(Vec2 size) {
  RectPlace next = place;
  next.sizeDelta = size;
  SetPlace(next);
}
void RectTransform::SetOffsets(Vec2 min, Vec2 max) {
  RectPlace next = place;
  next.SetOffsets(min, max);
  SetPlace(next);
}
// Adds only what is lacking, which works for stretched anchors too: in a parent 200 wide a
// sizeDelta of -20 gives 180, and asking for 150 makes it -50.
void RectTransform::SetSize(Vec2 size) { SetSizeDelta(place.sizeDelta + size - Size()); }
void RectTransform::Fill() { SetPlace(RectPlace::Filling()); }

void RectTransform::SetScreenPosition(Vec2 pivot) {
  const Object* parent = GetObject().Parent();
  const Affine toParent = parent ? RectFrame::Of(*parent).toScreen.Inverse() : Affine{};
  // Both points go through the parent's inverse and only their difference is added, so neither
  // anchors nor the parent's origin matter.
  place.position += toParent(pivot) - toParent(ScreenPosition());
}

void RectTransform::Corners(Vec2 (&corners)[4]) const {
  const RectFrame frame = RectFrame::Of(GetObject());
  const Vec2 fractions[4] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  for (int i = 0; i < 4; ++i) corners[i] = frame.toScreen(frame.box.At(fractions[i]));
}

Rect RectTransform::ScreenBounds() const {
  const RectFrame frame = RectFrame::Of(GetObject());
  return frame.toScreen.BoxAround(frame.box);
}

void RectTransform::Fields(FieldVisitor& field) { field("", place); }

// A child that appears or goes makes the others move.
void RectTransform::OnEnable() { LayoutGroup::MarkChanged(GetObject()); }
void RectTransform::OnDisable() { LayoutGroup::MarkChanged(GetObject()); }
