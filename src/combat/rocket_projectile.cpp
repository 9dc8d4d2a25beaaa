/*
 * Launches a pooled fireball that follows its target and shows the damage on arrival. The picture
 * is made once per world and shared by all rockets.
 */
#include "combat/rocket_projectile.h"

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "combat/impact_effect.h"

namespace {
struct Fire {
  // Alpha falls to 0 at the last stop, so the fireball fades out instead of ending in a hard edge.
  Sprite sprite = MakeFireball({{0, {1, 0.98f, 0.78f}},
                                {0.2f, {1, 0.86f, 0.35f}},
                                {0.5f, {1, 0.55f, 0.08f, 0.95f}},
                                {0.78f, {0.9f, 0.16f, 0.05f, 0.72f}},
                                {1, {0.35f, 0.03f, 0.01f, 0}}});
};
}  // namespace
static const PerWorld<Fire> fire;

void RocketProjectile::SpawnRocketTracking(Vec3 from, Object& target, Object* source, int damage,
                                           const Color& damageColor) {
  static constexpr Way way{4, 0.5f, 2, 0.5f, 0.5f, 2.5f};
  static constexpr Look look{
      1, {1, 0.22f, 0.67f, 0.43f, {1, 0.6f, 0.15f, 0.9f}, {0.9f, 0.2f, 0.05f, 0.22f}}};
  auto& shot = UniversalObjectPool::Acquire<RocketProjectile>();
  // Replaces the whole number, so nothing from the pooled shot's last flight remains.
  shot.hit = {.damage = damage, .color = damageColor};
  shot.Launch(way, from, target, source, fire->sprite, look);
}

void RocketProjectile::Arrive(Vec3 place) {
  // A hit without damage makes no impact, though its number is still asked to show itself.
  if (hit.damage > 0) ImpactEffect::Spawn(place, true);
  hit.Show(place);
}
