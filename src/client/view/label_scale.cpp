#include "client/view/label_scale.h"

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/input.h"
#include "engine/object.h"

float LabelScale() {
  constexpr float pixels = 55;  // of a unit, on a screen 720 high
  const Camera* camera = Camera::Main();
  if (!camera || camera->halfHeight <= 0) return 1;
  return pixels * Input::Get().ScreenSize().y / 720 / camera->PixelsPerUnit();
}

Vec2 LabelPlace(const Vec3& offset, float scale) {
  constexpr float hull = 0.4f;          // with the ring, in world units below the ship's place
  constexpr float highestText = 0.42f;  // in units of the labels
  return {offset.x * scale, (offset.y + highestText) * scale - hull};
}

Vec2 UnitsOfShip(const Object& ship) {
  const Vec3 scale = ship.Scale();
  auto units = [](float size) { return std::abs(size) < 0.001f ? 1 : 1 / size; };
  return {units(scale.x), units(scale.y)};
}
