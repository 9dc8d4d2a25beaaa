/*
 * Fires a volley of flares from a ship at a target. All shots are launched at once with growing
 * delays, and FlyingShot carries each one to the target, where Arrive shows the impact. The first
 * shot alone carries the damage, so a volley shows one number.
 */
#include "combat/flare_projectile.h"

#include "client/view/universal_object_pool.h"
#include "combat/cannon_muzzle_flash.h"
#include "combat/cannonball_projectile.h"
#include "combat/effect_pictures.h"
#include "combat/impact_effect.h"

static constexpr float size = 0.3f;

namespace {
struct Flares {
  std::vector<Sprite> pictures =
      LoadEffectPictures("Projectiles/Flares", {1, 0.9f, 0.6f}, {1, 0.6f, 0.1f});
};
}  // namespace
static const PerWorld<Flares> flares;

void FlareProjectile::SpawnVolleyTracking(Vec3 from, Object& target, int count, bool isCrit,
                                          int damage, const Color& damageColor, Object* sourceShip,
                                          bool hasGunpowder, bool hasArmor) {
  // Must be static, since Launch keeps its address for the whole flight. A target 4 units away is
  // reached in 4 / 5 = 0.8 seconds with an arc 4 * 0.25 = 1 unit high.
  static constexpr Way way{5, 0.4f, 1.5f, 0.25f, 0.3f, 1.5f};
  const Vec2 fireDir =
      CannonballProjectile::GetMuzzleBasis(from, target.Position(), sourceShip).fireDir;
  CannonMuzzleFlash::Spawn(from + CannonballProjectile::AtRail(fireDir), fireDir, sourceShip);
  Random& random = target.GetWorld().random;
  float delay = 0;
  for (int i = 0; i < count; ++i) {
    auto& shot = UniversalObjectPool::Acquire<FlareProjectile>();
    shot.hit = {i == 0 ? damage : 0, isCrit, hasGunpowder, hasArmor, damageColor};
    const auto& pictures = flares->pictures;
    shot.Launch(way, {from, target, sourceShip, delay},
                pictures[size_t(random.Int(0, int(pictures.size())))], size);
    // The gaps add up: the fifth flare leaves 0.04 to 0.48 seconds after the first.
    delay += random.Float(0.01f, 0.12f);
  }
}

void FlareProjectile::Arrive(Vec3 place) {
  ImpactEffect::Spawn(place, hit.isCrit);
  hit.Show(place);
}
