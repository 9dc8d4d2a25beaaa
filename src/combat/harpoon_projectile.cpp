/*
 * Throws a single harpoon that follows its target and ends in blood or a plain impact, with a
 * damage number if there is one.
 */
#include "combat/harpoon_projectile.h"

#include "client/view/universal_object_pool.h"
#include "combat/blood_splatter_effect.h"
#include "combat/effect_pictures.h"
#include "combat/impact_effect.h"

namespace {
struct Harpoon {
  Sprite sprite =
      LoadEffectPicture("Projectiles/harpoon", 16, {0.5f, 0.4f, 0.3f}, {0.5f, 0.4f, 0.3f});
};
}  // namespace
static const PerWorld<Harpoon> harpoon;

void HarpoonProjectile::SpawnHarpoonTracking(Vec3 from, Object& target, int damage,
                                             const Color& damageColor, bool bloodOnImpact) {
  // Flatter than a flare: over 3 units it flies 0.5 seconds and rises 0.3.
  static constexpr Way way{6, 0.3f, 1.5f, 0.1f, 0.1f, 0.5f};
  auto& shot = UniversalObjectPool::Acquire<HarpoonProjectile>();
  // Replaces the whole hit, so nothing remains from the pooled shot's last flight.
  shot.hit = {.damage = damage, .color = damageColor};
  shot.bloodOnImpact = bloodOnImpact;
  shot.Launch(way, {from, target}, harpoon->sprite);
}

void HarpoonProjectile::Arrive(Vec3 place) {
  if (bloodOnImpact)
    BloodSplatterEffect::Spawn(place);
  else
    ImpactEffect::Spawn(place, false);
  hit.Show(place);
}
