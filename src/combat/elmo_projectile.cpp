/*
 * Launches pooled fireballs that wobble on their way and leave lightning on the ship they hit.
 * SpawnElmoTracking rolls the wobble, PlaceAt adds it to the path of the base class, and Arrive
 * starts the effect on the target. HasActiveProjectileFor lets the debuff hold its lightning back
 * while a ball is still coming.
 */
#include "combat/elmo_projectile.h"

#include <cmath>
#include <numbers>

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "combat/elmo_slow_debuff.h"

static constexpr float timeOfLightning = 5;
static constexpr float pi = std::numbers::pi_v<float>;

namespace {
struct Fire {
  Sprite sprite = MakeFireball({{0, {1, 1, 0.95f}},
                                {0.25f, {1, 0.95f, 0.5f}},
                                {0.5f, {1, 0.6f, 0.1f, 0.95f}},
                                {0.75f, {0.9f, 0.25f, 0.05f, 0.7f}},
                                {1, {0.5f, 0.1f, 0, 0}}});
};
}  // namespace
static const PerWorld<Fire> fire;

void ElmoProjectile::SpawnElmoTracking(Vec3 from, Object& target, Object* source) {
  static constexpr Way way{5, 0.3f, 1.5f, 0.125f, 0.1f, 0.8f};
  static constexpr Look look{
      0.8f, {2, 0.1f, 0.48f, 0.24f, {0.55f, 0.5f, 0.5f, 0.85f}, {0.55f, 0.5f, 0.5f, 0.15f}}};
  auto& shot = UniversalObjectPool::Acquire<ElmoProjectile>();
  Random& random = target.GetWorld().random;
  // A shot from the pool still has its last wobble, so all three values are rolled anew.
  shot.phase = random.Float(0, 2 * pi);
  shot.pace = random.Float(3, 5);
  shot.sway = random.Float(0.15f, 0.35f);
  shot.Launch(way, from, target, source, fire->sprite, look);
}

bool ElmoProjectile::HasActiveProjectileFor(const Object& target) {
  bool isOnItsWay = false;
  target.GetWorld().ForEach<ElmoProjectile>(
      [&](const ElmoProjectile& shot) { isOnItsWay |= shot.Target() == &target; });
  return isOnItsWay;
}

Vec3 ElmoProjectile::PlaceAt(float time) const {
  // The first sine is 0 at both ends of the flight and 1 halfway, so start and hit stay in place
  // and the ball strays up or down by at most its sway.
  const float wobble = std::sin(Progress(time) * pi) * std::sin(phase + time * pace);
  return FlyingShot::PlaceAt(time) + Vec3(0, sway * wobble);
}

void ElmoProjectile::Arrive(Vec3) {
  // The target may be gone by the time the ball arrives.
  if (Target()) Target()->GetOrAdd<ElmoSlowDebuff>().StartClientEffect(timeOfLightning);
}
