/*
 * Emits foam particles at a steady pace while the ship is under way and its hull can be seen. The
 * course as seen on the screen is stretched to the water's plane, where bow, stern and sides are
 * laid out, and the results are flattened again for drawing. Sizes and speeds follow the hull's
 * width.
 */
#include "client/view/ship_wake.h"

#include "engine/draw/particles.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"
#include "world/visible_course.h"

static const Registered<ShipWake> registered;

static constexpr double interval = 0.09;
static constexpr float flatness = 0.5f;  // height by width of a circle on the water, as one sees it
static constexpr Color white{0.9f, 0.97f, 1, 1};

void ShipWake::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  hull = GetObject().Child("Ship")->Get<SpriteRenderer>();
  foam = GetWorld().Create("Wake", &GetObject()).Add<Particles>();
  foam->SetOrder(2);
  // Four particles every 0.09 seconds, living 1.1 seconds on average at the bow and 1.55 at the
  // stern, come to about 59 at a time.
  foam->limit = 70;
  foam->size = {{0, 0.6f}, {0.3f, 1.1f}, {1, 1.8f}};
  foam->opacity = {{0, 0.4f}, {0.1f, 1}, {0.4f, 0.5f}, {1, 0}};
}

void ShipWake::OnUpdate() {
  const auto& ship = *Get<VisibleCourse>();
  if (GetWorld().time < nextFoam || !ship.IsMovingForVisual() || !hull->IsVisible()) return;
  // Counted from now and not from the last due time, so a pause or a slow frame is not followed by
  // a burst.
  nextFoam = GetWorld().time + interval;
  Emit(ship.MoveDirForVisual());
}

void ShipWake::Emit(Vec2 course) {
  // On the water, and in hulls: the ship reaches from -1 to 1.
  Vec2 ahead{course.x, course.y / flatness};
  if (ahead == Vec2()) return;
  ahead = ahead / ahead.Length();
  const Vec2 aside{-ahead.y, ahead.x};
  const float size = hull->WorldBounds().halfSize.x * 0.65f;
  const Vec2 middle = GetObject().Position().XY();
  // Undoes the stretching: a course of (1, 1) becomes (0.45, 0.89) on the water and (0.45, 0.45)
  // here, so the foam stays in line with the course seen.
  const auto seen = [size](Vec2 way) { return Vec2{way.x, way.y * flatness} * size; };

  Random& random = GetWorld().random;
  for (const float side : {-1.f, 1.f}) {
    foam->Emit({.position = middle + seen(ahead * 0.85f + aside * (side * 0.1f)),
                .velocity = seen(aside * (side * random.Float(0.55f, 0.75f))),
                .life = random.Float(0.9f, 1.3f),
                .size = size * random.Float(0.4f, 0.55f),
                .color = white * Color{1, 1, 1, 0.6f}});
    foam->Emit({.position = middle + seen(ahead * -random.Float(0.8f, 1) +
                                          aside * (side * random.Float(0, 0.2f))),
                .velocity = seen(aside * (side * random.Float(0.02f, 0.1f))),
                .life = random.Float(1.2f, 1.9f),
                .size = size * random.Float(0.6f, 0.8f),
                .color = white * Color{1, 1, 1, 0.4f}});
  }
}
