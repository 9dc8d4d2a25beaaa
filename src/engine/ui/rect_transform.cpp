#include "engine/ui/rect_transform.h"

#include <stdexcept>

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/world.h"

static const Registered<RectTransform> registered;

void RectPlace::SetOffsets(Vec2 min, Vec2 max) {
  sizeDelta = max - min;
  position = min + Vec2{sizeDelta.x * pivot.x, sizeDelta.y * pivot.y};
}

RectPlace RectPlace::Filling() { return {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {0, 0}}; }

// "TopLeft" is a point; "Fill", "FillTop" stretch along what they don't name.
static void ReadAnchorName(std::string name, RectPlace& place) {
  const std::string whole = name;
  const bool fills = name.starts_with("Fill");
  if (fills) name.erase(0, 4);
  Vec2 at{0.5f, 0.5f};
  bool x = false, y = false;
  auto take = [&](const char* word, float& axis, float value, bool& named) {
    if (!name.starts_with(word)) return;
    name.erase(0, std::char_traits<char>::length(word));
    axis = value;
    named = true;
  };
  take("Top", at.y, 1, y);
  take("Bottom", at.y, 0, y);
  take("Left", at.x, 0, x);
  take("Right", at.x, 1, x);
  if (!name.empty() && name != "Center") throw std::runtime_error("unknown anchor " + whole);
  place.anchorMin = place.anchorMax = place.pivot = at;
  if (fills && !x) place.anchorMin.x = 0, place.anchorMax.x = 1, place.sizeDelta.x = 0;
  if (fills && !y) place.anchorMin.y = 0, place.anchorMax.y = 1, place.sizeDelta.y = 0;
}

void ReadField(const Json& json, AnchoredRectPlace& place) {
  if (!json.IsList()) return ReadAnchorName(json.AsText(), place);
  auto number = [&](int i) { return float(json[i].AsNumber()); };
  place.anchorMin = place.anchorMax = {number(0), number(1)};
  if (json.Size() > 2) place.anchorMax = {number(2), number(3)};
  if (place.anchorMin.x != place.anchorMax.x) place.sizeDelta.x = 0;
  if (place.anchorMin.y != place.anchorMax.y) place.sizeDelta.y = 0;
}

// Only the stretched sides have margins; the others keep position and size.
void ReadField(const Json& json, MarginedRectPlace& place) {
  auto number = [&](int i) { return float(json[i].AsNumber()); };
  const RectPlace before = place;
  place.SetOffsets({number(0), number(3)}, {-number(2), -number(1)});
  if (place.anchorMin.x == place.anchorMax.x)
    place.position.x = before.position.x, place.sizeDelta.x = before.sizeDelta.x;
  if (place.anchorMin.y == place.anchorMax.y)
    place.position.y = before.position.y, place.sizeDelta.y = before.sizeDelta.y;
}

RectFrame RectFrame::Inside(const Object& child) const {
  static const RectPlace filling = RectPlace::Filling();
  const RectTransform* transform = child.Get<RectTransform>();
  const RectPlace& place = transform ? transform->Place() : filling;
  const Vec2 low = box.At(place.anchorMin), room = box.At(place.anchorMax) - low;
  const Vec2 size = room + place.sizeDelta;
  const Vec2 at = low + Vec2{room.x * place.pivot.x, room.y * place.pivot.y} + place.position;
  return {{-size.x * place.pivot.x, -size.y * place.pivot.y, size.x, size.y},
          toScreen * Affine::Place(at, child.LocalRotation(), child.LocalScale().XY())};
}

RectFrame RectFrame::Of(const Object& object) {
  if (const Canvas* canvas = object.Get<Canvas>(); canvas && canvas->IsRoot()) {
    const Vec2 screen = Input::Get().ScreenSize();
    const float scale = canvas->PixelsPerUnit();
    const Vec2 size = screen / scale;
    return {{-size.x / 2, -size.y / 2, size.x, size.y},
            Affine::Place(screen / 2, 0, {scale, scale})};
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
  static_cast<RectPlace&>(place) = next;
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
void RectTransform::SetSize(Vec2 size) { SetSizeDelta(place.sizeDelta + size - Size()); }
void RectTransform::Fill() { SetPlace(RectPlace::Filling()); }

void RectTransform::SetScreenPosition(Vec2 pivot) {
  const Object* parent = GetObject().Parent();
  const Affine toParent = parent ? RectFrame::Of(*parent).toScreen.Inverse() : Affine{};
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

void RectTransform::Fields(FieldVisitor& field) {
  field("anchor", static_cast<AnchoredRectPlace&>(place));
  field("pivot", place.pivot);
  field("position", place.position);
  field("size", place.sizeDelta);
  field("margins", place);
}

// A child that appears or goes makes the others move.
void RectTransform::OnEnable() { LayoutGroup::MarkChanged(GetObject()); }
void RectTransform::OnDisable() { LayoutGroup::MarkChanged(GetObject()); }
