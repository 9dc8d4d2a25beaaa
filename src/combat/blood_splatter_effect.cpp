/*
 * Plays a short film of blood at a given place, on an effect taken from the pool and with pictures
 * held per world.
 */
#include "combat/blood_splatter_effect.h"

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"

namespace {
struct Blood {
  std::vector<Sprite> pictures =
      LoadEffectPictures("Projectiles/Blood", {0.85f, 0.1f, 0.1f}, {0.7f, 0.05f, 0.05f});
};
}  // namespace
static const PerWorld<Blood> blood;

void BloodSplatterEffect::Spawn(Vec3 place) {
  UniversalObjectPool::Acquire<BloodSplatterEffect>().Play(blood->pictures, 0.32f, place, 1.2f);
}
