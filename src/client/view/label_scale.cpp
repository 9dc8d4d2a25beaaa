#include "client/view/label_scale.h"

#include <algorithm>

#include "client/view/viewport_frame_controller.h"
#include "engine/draw/camera.h"
#include "engine/object.h"

float LabelScale() {
  constexpr float usualHalfHeight = 7, usualScale = 0.7529412f;
  const Camera* camera = Camera::Main();
  if (!camera || camera->halfHeight <= 0) return 1;
  const float view = ViewportFrameController::ViewportScale();
  return camera->halfHeight / (view < 0.01f ? 1 : view) * usualScale / usualHalfHeight;
}

Vec2 LabelPlace(const Vec3& offset, float scale) {
  constexpr float hull = 0.4f;          // with the ring, in world units below the ship's place
  constexpr float highestText = 0.42f;  // in units of the labels
  return {offset.x * scale, offset.y * scale - std::max(hull - highestText * scale, 0.f)};
}

Vec2 UnitsOfShip(const Object& ship) {
  const Vec3 scale = ship.Scale();
  auto units = [](float size) { return std::abs(size) < 0.001f ? 1 : 1 / size; };
  return {units(scale.x), units(scale.y)};
}
