/*
 * Sends a volley of pooled sparks from a healer to its target and shows the healing where they
 * land. SpawnVolleyTracking hands each spark its share of the message and launches it, and Arrive
 * shows that share at the end of the flight.
 */
#include "combat/repair_projectile.h"

#include "client/hud/floating_damage_text.h"
#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "combat/hit_number.h"
#include "combat/impact_effect.h"
#include "engine/draw/line.h"

static constexpr float size = 0.3f;
static constexpr int orderBelowShots = 349;
static constexpr Color healing{0.3f, 0.75f, 1};

namespace {
struct Sparks {
  std::vector<Sprite> pictures =
      LoadEffectPictures("Projectiles/repair", {0.9f, 1, 1}, {0.65f, 0.9f, 1});
};
}  // namespace
static const PerWorld<Sparks> sparks;

void RepairProjectile::OnCreate() {
  FlyingShot::OnCreate();
  auto& trail = GetObject().Add<Trail>();
  trail.SetOrder(orderBelowShots);
  trail.width = {{0, 0.14f}, {1, 0.01f}};
  trail.color = {{0, {0.75f, 1, 1}}, {0.6f, {0.55f, 0.9f, 1}}, {1, {0.35f, 0.75f, 1}}};
  trail.opacity = {{0, 0.95f}, {0.6f, 0.45f}, {1, 0}};
}

void RepairProjectile::SpawnVolleyTracking(Vec3 from, Object& target, int count, Object* source,
                                           int healAmount, bool hasGunpowder) {
  static constexpr Way way{5, 0.4f, 1.5f, 0.25f, 0.3f, 1.5f};
  Random& random = target.GetWorld().random;
  float delay = 0;
  for (int i = 0; i < count; ++i) {
    auto& shot = UniversalObjectPool::Acquire<RepairProjectile>();
    // Only the first spark carries the amount: five sparks that heal 200 show one 200 and not
    // five. The others get 0 explicitly, as a pooled spark may hold an old amount.
    shot.healAmount = i == 0 ? healAmount : 0;
    shot.hasGunpowder = hasGunpowder;
    const auto& pictures = sparks->pictures;
    shot.Launch(way, {from, target, source, delay},
                pictures[size_t(random.Int(0, int(pictures.size())))], size);
    // Delays add up, so the third spark starts 0.02 to 0.2 after the first.
    delay += random.Float(0.01f, 0.1f);
  }
}

void RepairProjectile::Arrive(Vec3 place) {
  ImpactEffect::Spawn(place, false);
  // Sparks without an amount end here, which also keeps the gunpowder sign to one per volley.
  if (healAmount <= 0) return;
  FloatingDamageText::SpawnHealing(place, healAmount, healing);
  if (hasGunpowder) HitNumber::ShowGunpowder(place);
}
