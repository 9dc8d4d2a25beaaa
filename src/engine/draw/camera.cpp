/*
 * Derives the mapping between world units and screen pixels from the object's position, halfHeight
 * and the viewport fraction. Everything is worked out anew from the stage's current screen size,
 * so nothing needs an update when that changes.
 */
#include "engine/draw/camera.h"

#include "engine/draw/stage.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<Camera> registered;

void Camera::Fields(FieldVisitor& field) {
  field("halfHeight", halfHeight);
  field("order", order);
  field("clearColor", clearColor);
}

Camera* Camera::Main() {
  Camera* main = nullptr;
  World::Current().ForEach<Camera>([&](Camera& camera) {
    if (!main && camera.IsRunning()) main = &camera;
  });
  return main;
}

Rect Camera::PixelViewport() const {
  Vec2 screen = Stage::Get().ScreenSize();
  return {viewport.x * screen.x, viewport.y * screen.y, viewport.width * screen.x,
          viewport.height * screen.y};
}

void Camera::SetPixelViewport(const Rect& pixels) {
  Vec2 screen = Stage::Get().ScreenSize();
  viewport = {pixels.x / screen.x, pixels.y / screen.y, pixels.width / screen.x,
              pixels.height / screen.y};
}

float Camera::Aspect() const {
  Rect pixels = PixelViewport();
  // A viewport without height counts as square, which avoids a division by zero.
  return pixels.height > 0 ? pixels.width / pixels.height : 1;
}

float Camera::PixelsPerUnit() const { return PixelViewport().height / (2 * halfHeight); }

Rect Camera::View() const {
  Vec2 reach{halfHeight * Aspect(), halfHeight}, center = GetObject().Position().XY();
  return Rect::Between(center - reach, center + reach);
}

Affine Camera::ToScreen() const {
  float scale = PixelsPerUnit();
  // Puts the object's place at the viewport's centre. At x = 10 with 60 pixels per unit and the
  // centre at 400, the offset is -200, and 10 * 60 - 200 is 400 again.
  return {{scale, 0}, {0, scale}, PixelViewport().Center() - GetObject().Position().XY() * scale};
}

Vec3 Camera::ScreenToWorld(Vec2 screen) const {
  Vec2 fromCenter = (screen - PixelViewport().Center()) / PixelsPerUnit();
  return Vec3(GetObject().Position().XY() + fromCenter);
}
