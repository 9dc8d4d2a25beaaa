/*
 * Moves, turns, scales and stores some elements of the HUD as one group. Each part has a home,
 * where it was found, and a place, where it is wanted; push is a passing shift for the whole
 * group, and Put writes place and push to the elements. Until the player moves it, the group
 * belongs to its lists and may only give way to a neighbour. Take makes it the player's, Arrange
 * then keeps it on the screen, and Reset gives it back.
 */
#include "client/shell/hud_group.h"

#include "client/hud/menu_bar.h"
#include "client/kit/way_inside.h"
#include "client/view/mobile_hud_controls.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/layout.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"

static constexpr float gapToNeighbour = 8;  // units

void HudGroup::Fields(FieldVisitor& field) {
  field("key", key);
  field("displayName", displayName);
  field("elements", elements);
  field("givesWayTo", neighbour);
}

// Looks the elements up at the first call and notes their homes, so this must happen before
// anything moves them. Names not found are left out, and an empty result is tried again next time.
// Methods that read parts.front() need this to have found something.
const std::vector<HudGroup::Part>& HudGroup::Parts() {
  if (!parts.empty()) return parts;
  for (const std::string& name : elements)
    if (Object* object = World::Current().FindAny(name))
      if (auto* element = object->Get<RectTransform>())
        parts.push_back({element, element->Place(), {}});
  return parts;
}

Object* HudGroup::TurnHandle() {
  return Parts().empty() ? nullptr : parts.front().element->GetObject().Child("rotate");
}

// With what juts out of its elements.
Rect HudGroup::ScreenBounds() const {
  Rect bounds = parts.front().element->ScreenBounds();
  const auto add = [&](const RectTransform& element) {
    const Rect box = element.ScreenBounds();
    bounds = Rect::Between(
        {std::min(bounds.x, box.x), std::min(bounds.y, box.y)},
        {std::max(bounds.Max().x, box.Max().x), std::max(bounds.Max().y, box.Max().y)});
  };
  for (const Part& part : parts) {
    add(*part.element);
    // Only direct children that are switched on count; deeper ones don't widen the bounds.
    for (const Object* child : part.element->GetObject().Children())
      if (const auto* element = child->Get<RectTransform>(); element && child->IsActiveSelf())
        add(*element);
  }
  return bounds;
}

// Whether the lists around it leave it alone.
static void SetFree(RectTransform& element, bool isFree) {
  auto& wishes = element.GetObject().GetOrAdd<LayoutElement>();
  wishes.ignored = isFree;
  wishes.Changed();
  if (element.GetObject().Parent()->Get<LayoutGroup>()) element.SetAnchors({0, 1});
}

static float PixelsPerUnit(const RectTransform& element) {
  return RectFrame::Of(*element.GetObject().Parent()).toScreen.y.Length();
}

void HudGroup::Take() {
  // Only the first call does the work; a later one would overwrite the wanted places with scaled
  // and pushed ones.
  if (std::exchange(isMoved, true)) return;
  push = {};
  for (Part& part : parts) {
    // Comes before the position is read, because it may change the anchors that the position is
    // measured from.
    SetFree(*part.element, true);
    part.place = part.element->AnchoredPosition();
  }
}

void HudGroup::MoveBy(Vec2 pixels) {
  Take();
  // Places are in the parent's units: 30 pixels at 1.5 pixels a unit make 20.
  const Vec2 way = pixels / PixelsPerUnit(*parts.front().element);
  for (Part& part : parts) part.place += way;
}

void HudGroup::Put(float scale) {
  const Vec2 first = parts.front().place;
  for (Part& part : parts) {
    part.element->GetObject().SetLocalScale({scale, scale, 1});
    // Scales around the first element: at 0.5, a part 40 units to its right ends up 20 to its
    // right. The push is added unscaled.
    part.element->SetAnchoredPosition(first + (part.place - first) * scale + push);
  }
}

void HudGroup::GiveWay() {
  // Starts from home each time, so the overlap is measured without the last push and pushes don't
  // add up.
  push = {};
  for (Part& part : parts) part.place = part.home.position;
  Put(1);
  const Rect own = ScreenBounds(), other = neighbour->ScreenBounds();
  if (!neighbour->GetObject().IsActive() || !own.Overlaps(other)) return;
  const float pixelsPerUnit = PixelsPerUnit(*parts.front().element);
  // A tall neighbour is passed on its left, a wide one above. With the own right edge at 500, the
  // neighbour at 460 and 2 pixels a unit, push.x is -20 - 8 = -28.
  if (other.height > other.width)
    push.x = (other.x - own.Max().x) / pixelsPerUnit - gapToNeighbour;
  else
    push.y = (other.Max().y - own.y) / pixelsPerUnit + gapToNeighbour;
  Put(1);
}

// Up or to the right, out of the lower left corner.
static Vec2 WayOutOfCorner(const Rect& box, const Rect& corner, const Rect& room) {
  if (!box.Overlaps(corner)) return {};
  const Vec2 way = corner.Max() - box.Min(), free = room.Max() - box.Max();
  // Takes the shorter way that fits. With ways of 50 right and 30 up, and 100 and 20 free, up
  // doesn't fit and it goes right. If neither fits, it goes up.
  const bool goesUp = way.x > free.x || (way.y <= way.x && way.y <= free.y);
  return goesUp ? Vec2{0, way.y} : Vec2{way.x, 0};
}

void HudGroup::Arrange() {
  if (!isMoved && neighbour && !Parts().empty()) GiveWay();
  if (!isMoved) return;
  const Vec2 screen = Input::Get().ScreenSize();
  const Rect belowMenuBar{0, 0, screen.x, screen.y - MenuBar::Height()};
  const Rect room = Input::Get().SafeArea().Intersection(belowMenuBar);
  push = {};
  // ScreenBounds measures the elements where they stand, so each step below needs a Put before it.
  // The size is taken unscaled, or the last scale would enter into the new one.
  Put(1);
  const Vec2 size = ScreenBounds().Size();
  // Never enlarges: 1200 pixels in a room of 900 give 0.75, and a group that fits stays at 1.
  const float scale = std::min({room.width / size.x, room.height / size.y, 1.f});
  if (scale < 1) Put(scale);
  const float pixelsPerUnit = PixelsPerUnit(*parts.front().element);
  push = WayInside(ScreenBounds(), room) / pixelsPerUnit;
  Put(scale);
  // Comes after the group was brought inside, since the free room on each side depends on where it
  // now stands.
  push += WayOutOfCorner(ScreenBounds(), MobileHudControls::Place(), room) / pixelsPerUnit;
  Put(scale);
}

// From an element's pivot to its middle.
static Vec2 ToMiddle(const RectTransform& element) {
  return Affine::Place({}, element.GetObject().LocalRotation())(element.Box().Center());
}
static Vec2 MiddleOf(const RectPlace& place) {
  const Vec2 size = place.sizeDelta;
  return place.position + Vec2{size.x * (0.5f - place.pivot.x), size.y * (0.5f - place.pivot.y)};
}

// What a bar holds stays upright when the bar is turned, in its place.
static void TurnContent(const Object& bar, float degrees) {
  if (bar.Get<Slider>()) return;  // whose line and knob are the bar
  for (Object* child : bar.Children()) {
    auto* element = child->Get<RectTransform>();
    if (child->Get<LayoutGroup>()) {
      // A nested list keeps its own rotation, and its children are turned instead.
      TurnContent(*child, degrees);
    } else if (element) {
      const Vec2 before = ToMiddle(*element);
      child->SetLocalRotation(degrees);
      // Turning goes around the pivot and would carry the middle away, so the element is shifted
      // back by the difference.
      element->SetAnchoredPosition(element->AnchoredPosition() + before - ToMiddle(*element));
    }
  }
}

// Around the middle of the first element; the others keep their places beside it.
void HudGroup::SetTurned(bool turned) {
  if (std::exchange(isTurned, turned) == turned) return;
  const float degrees = turned ? -90 : 0;
  const Affine turn = Affine::Place({}, degrees);
  const Part& first = parts.front();
  // Taken before the loop, which changes both the rotation and the place of the first part.
  const Vec2 middle = first.place + ToMiddle(*first.element);
  for (Part& part : parts) {
    Object& object = part.element->GetObject();
    object.SetLocalRotation(degrees);
    TurnContent(object, -degrees);
    // Distances come from the homes, so turning to and fro adds up no error. A part 40 units
    // beside the first stands 40 units from it vertically after the turn.
    part.place =
        middle + turn(MiddleOf(part.home) - MiddleOf(first.home)) - ToMiddle(*part.element);
  }
}

void HudGroup::Turn() {
  // Must come first, because Save does nothing for a group that hasn't been moved.
  Take();
  SetTurned(!isTurned);
  Save();
}

void HudGroup::Save() {
  if (!isMoved) return;
  Arrange();
  KeyValueStore& settings = World::Current().settings;
  for (size_t i = 0; i < parts.size(); ++i) {
    parts[i].place += push;  // where he sees it now
    settings.SetFloat(Concat(key, '_', i, 'x'), parts[i].place.x);
    settings.SetFloat(Concat(key, '_', i, 'y'), parts[i].place.y);
  }
  // The push is now part of the places; left standing, it would be applied twice by the next Put.
  push = {};
  settings.SetInt(key + "_set", 1);
  settings.SetInt(key + "_rot", isTurned);
  settings.SetInt(key + "_cnt", int(parts.size()));
  settings.Save();
}

void HudGroup::Load() {
  const KeyValueStore& settings = World::Current().settings;
  if (Parts().empty() || settings.GetInt(key + "_set") == 0) return;
  Take();
  // Comes before the stored places are read, because it works out places of its own. Those then
  // serve only as fallbacks for missing keys.
  SetTurned(settings.GetInt(key + "_rot") == 1);
  for (size_t i = 0; i < parts.size(); ++i) {
    Vec2& place = parts[i].place;
    place = {settings.GetFloat(Concat(key, '_', i, 'x'), place.x),
             settings.GetFloat(Concat(key, '_', i, 'y'), place.y)};
  }
}

void HudGroup::Reset() {
  KeyValueStore& settings = World::Current().settings;
  // Counts the names and not the parts, so the keys go even if the elements haven't been found.
  for (size_t i = 0; i < elements.size(); ++i)
    for (char axis : {'x', 'y'}) settings.Delete(Concat(key, '_', i, axis));
  for (const char* name : {"_set", "_rot", "_cnt"}) settings.Delete(key + name);
  settings.Save();
  if (!std::exchange(isMoved, false)) return;
  SetTurned(false);
  push = {};
  for (Part& part : parts) {
    part.element->GetObject().SetLocalScale({1, 1, 1});
    SetFree(*part.element, false);
    // Comes last, since turning back and SetFree both touch what home restores.
    part.element->SetPlace(part.home);
  }
}
