/*
 * Keeps text under ships the same size on the screen by turning zoom and screen height into a
 * world scale. Labels are children of their ship, so PlaceLabel also divides out the ship's own
 * scale. AddLabel only creates the text; PlaceLabel has to follow, and again after each change of
 * scale.
 */
#include "client/view/label_scale.h"

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/draw/world_text.h"
#include "engine/input.h"
#include "engine/world.h"

float LabelPixel() {
  const Camera* camera = Camera::Main();
  // Without a usable camera LabelScale comes out as 1.
  if (!camera || camera->halfHeight <= 0) return 1 / 55.f;
  return Input::Get().ScreenSize().y / 720 / camera->PixelsPerUnit();
}

float LabelScale() { return LabelPixel() * 55; }

Vec2 LabelPlace(const Object& ship, const Vec3& offset, float scale) {
  constexpr float highestText = 0.42f;  // in units of the labels
  const Object* body = ship.Child("Ship");
  const float hull = 0.5f * (body ? body->LocalScale().y : 1);  // with the ring
  return {offset.x * scale, (offset.y + highestText) * scale - hull};
}

Vec2 UnitsOfShip(const Object& ship) {
  const Vec3 scale = ship.Scale();
  // A scale of 2 gives 0.5, and a negative scale keeps its sign, so a mirrored ship doesn't mirror
  // its labels.
  auto units = [](float size) { return std::abs(size) < 0.001f ? 1 : 1 / size; };
  return {units(scale.x), units(scale.y)};
}

WorldText& AddLabel(Object& ship, const char* name, float fontSize, int order) {
  auto& text = ship.GetWorld().Create(name, &ship).Add<WorldText>();
  text.SetFontSize(fontSize);
  text.SetOutline(0.012f, {0, 0, 0, 0.85f});
  text.SetOrder(order);
  return text;
}

void PlaceLabel(Object& label, const Vec3& offset, float scale) {
  const Object& ship = *label.Parent();
  const Vec2 units = UnitsOfShip(ship), place = LabelPlace(ship, offset, scale);
  label.SetLocalPosition({place.x * units.x, place.y * units.y});
  label.SetLocalScale({scale * units.x, scale * units.y, 1});
}
