/*
 * Moves a pooled shot along an arc to a target that may itself move. Launch sets up the flight,
 * and OnUpdate waits out the delay, follows the target and at the end releases the shot and calls
 * Arrive.
 */
#include "combat/flying_shot.h"

#include <algorithm>

#include "client/view/universal_object_pool.h"
#include "engine/draw/sprite_renderer.h"

static constexpr int orderOverFog = 350;

void FlyingShot::OnCreate() {
  picture = GetObject().Add<SpriteRenderer>();
  picture->SetOrder(orderOverFog);
}

void FlyingShot::Launch(const Way& kind, const Start& start, const Sprite& sprite, float size) {
  way = &kind;
  target = start.target;
  ship = start.ship;
  aside = Vec3(start.aside);
  to = start.target.Position() + aside;
  isTied = start.isTied;
  delay = start.delay;
  picture->SetSprite(sprite);
  picture->SetEnabled(delay <= 0);
  GetObject().SetLocalScale({size, size, 1});
  // Comes last, as it works out the flight from way and to.
  Leave(start.from);
}

void FlyingShot::Leave(Vec3 place) {
  from = place;
  age = 0;
  const float distance = (to - from).Length();
  // The kind's shortest time must be above zero, since Progress divides by the duration.
  duration = std::clamp(distance / way->speed, way->shortest, way->longest);
  height = std::clamp(distance * way->steepness, way->lowest, way->highest);
  GetObject().SetPosition(from);
}

Vec3 FlyingShot::PlaceAt(float time) const {
  const float t = Progress(time);
  // The arc adds nothing at either end and the full height halfway: 4 * height * 0.5 * 0.5.
  return from + (to - from) * t + Vec3(0, 4 * height * t * (1 - t));
}

void FlyingShot::OnUpdate() {
  const auto passed = float(GetWorld().deltaTime);
  // If the target is gone, the shot flies on to its last known place.
  if (target) to = target->Position() + aside;
  if (delay > 0) {
    delay -= passed;
    if (delay > 0) return;
    // The ship may have moved during the delay, so time and height are worked out anew from where
    // it is now.
    Leave(ship ? ship->Position() : from);
    picture->SetEnabled(true);
  }
  if (isTied && ship) from = ship->Position();
  age += passed;
  if (age >= duration) {
    // Copied before the shot returns to the pool. Arrive runs after that and still reads the
    // shot's fields.
    const Vec3 place = to;
    UniversalObjectPool::Release(*this);
    return Arrive(place);
  }
  const Vec3 place = PlaceAt(age);
  GetObject().SetPosition(place);
  // Points to where the shot will be 0.02 seconds later, turned from radians into degrees. Without
  // movement it keeps its rotation.
  const Vec2 heading = (PlaceAt(age + 0.02f) - place).XY();
  if (heading.SquaredLength() > 0)
    GetObject().SetLocalRotation(std::atan2(heading.y, heading.x) * 57.29578f);
}
