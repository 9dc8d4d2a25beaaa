/*
 * Launches volleys of cannonballs as a show of damage that is already known. SpawnVolleyTracking
 * finds the side of the ship that faces the target, lines the muzzles up along the hull and
 * launches pooled balls from them. When a ball arrives, it shows an impact and then the hit that
 * it carries.
 */
#include "combat/cannonball_projectile.h"

#include <numbers>

#include "client/view/universal_object_pool.h"
#include "combat/cannon_muzzle_flash.h"
#include "combat/effect_pictures.h"
#include "combat/impact_effect.h"
#include "engine/world.h"
#include "world/visible_course.h"

static constexpr float size = 1.2f;
static constexpr float betweenMuzzles = 0.147f;             // world units
static constexpr float spread = 0.36f, emptyMiddle = 0.2f;  // of a natural volley

namespace {
struct Ball {
  Sprite sprite =
      LoadEffectPicture("Projectiles/cannonball", 16, {0.2f, 0.2f, 0.2f}, {0.2f, 0.2f, 0.2f});
};
}  // namespace
static const PerWorld<Ball> ball;

// Gives zero for a way too short to have a direction; GetMuzzleBasis tests for that and puts a
// default in its place.
static Vec2 Direction(Vec2 way) {
  const float length = way.Length();
  return length < 0.001f ? Vec2() : way / length;
}

auto CannonballProjectile::GetMuzzleBasis(Vec3 from, Vec3 to, const Object* sourceShip)
    -> MuzzleBasis {
  Vec2 toTarget = Direction((to - from).XY()), forward;
  if (toTarget == Vec2()) toTarget = {1, 0};
  if (const auto* ship = sourceShip ? sourceShip->Get<VisibleCourse>() : nullptr)
    forward = Direction(ship->MoveDirForVisual());
  if (forward == Vec2()) forward = {0, -1};  // as ships lie before they first sail
  // Forward turned clockwise by a quarter: sailing up, (0, 1), gives (1, 0). A target dead ahead
  // makes the product 0 and gets the right side.
  const Vec2 right{forward.y, -forward.x};
  const bool isOnLeft = toTarget.x * right.x + toTarget.y * right.y < 0;
  return {isOnLeft ? -right : right, forward};
}

Vec3 CannonballProjectile::AtRail(Vec2 fireDir) {
  static constexpr float halfBeam = 0.25f, deck = 0.08f;
  // The upward part is halved: a shot to the right starts at (0.25, 0.08), one straight up at (0,
  // 0.205).
  return {fireDir.x * halfBeam, fireDir.y * halfBeam / 2 + deck};
}

static Vec2 RandomHit(Random& random) {
  Vec2 place = random.InUnitCircle();
  // Places too near the middle move out to a ring, so after scaling a hit lies between 0.072 and
  // 0.36 from the target's place.
  if (place.Length() < emptyMiddle) {
    const float angle = random.Float(0, 2 * std::numbers::pi_v<float>);
    place = Vec2{std::cos(angle), std::sin(angle)} * emptyMiddle;
  }
  return place * spread;
}

void CannonballProjectile::SpawnVolleyTracking(Vec3 from, Object& target, int count, bool isCrit,
                                               int damage, const Color& damageColor,
                                               Object* sourceShip, bool hasGunpowder, bool hasArmor,
                                               bool naturalVolley) {
  static constexpr Way way{6.5f, 0.28f, 1.1f, 0.12f, 0.22f, 0.78f};
  const auto [fireDir, forward] = GetMuzzleBasis(from, target.Position(), sourceShip);
  const int muzzles = isCrit ? 5 : 3;
  for (int i = 0; i < count; ++i) {
    // With 3 muzzles the integer half is 1, so the balls start at -0.147, 0 and 0.147; the fourth
    // uses the first muzzle again, without another flash.
    const float along = float(i % muzzles - muzzles / 2) * betweenMuzzles;
    const Vec3 muzzle = from + AtRail(fireDir) + Vec3(forward * along);
    if (i < muzzles) CannonMuzzleFlash::Spawn(muzzle, fireDir, sourceShip);
    auto& shot = UniversalObjectPool::Acquire<CannonballProjectile>();
    // The whole damage goes with the first ball and the others carry 0, so that it isn't told
    // several times.
    shot.hit = {i == 0 ? damage : 0, isCrit, hasGunpowder, hasArmor, damageColor};
    const Vec2 aside = naturalVolley ? RandomHit(target.GetWorld().random) : Vec2();
    shot.Launch(way, {muzzle, target, sourceShip, 0, aside}, ball->sprite, size);
  }
}

void CannonballProjectile::Arrive(Vec3 place) {
  ImpactEffect::Spawn(place, hit.isCrit);
  hit.Show(place);
}
