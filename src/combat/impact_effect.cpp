/*
 * Plays a short film where a shot hits, with one set of pictures for normal hits and another for
 * critical ones. The films come from the pool, and the pictures are kept per world.
 */
#include "combat/impact_effect.h"

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"

namespace {
struct Impacts {
  std::vector<Sprite> normal =
      LoadEffectPictures("Projectiles/ImpactNormal", {1, 0.9f, 0.3f}, {1, 0.5f, 0.1f, 0.6f});
  std::vector<Sprite> crit =
      LoadEffectPictures("Projectiles/ImpactCrit", {0.3f, 0.6f, 1}, {0.1f, 0.3f, 0.8f, 0.6f});
};
}  // namespace
static const PerWorld<Impacts> impacts;

void ImpactEffect::Spawn(Vec3 place, bool isCrit) {
  UniversalObjectPool::Acquire<ImpactEffect>().Play(isCrit ? impacts->crit : impacts->normal, 0.24f,
                                                    place, 0.8f);
}
