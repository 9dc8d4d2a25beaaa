#include "combat/impact_effect.h"

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "engine/draw/sprite_renderer.h"

static constexpr float secondsPerPicture = 0.03f, size = 0.8f;
static constexpr int orderOverShots = 400;

namespace {
struct Impacts {
  std::vector<Sprite> normal =
      LoadEffectPictures("Projectiles/ImpactNormal", {1, 0.9f, 0.3f}, {1, 0.5f, 0.1f, 0.6f});
  std::vector<Sprite> crit =
      LoadEffectPictures("Projectiles/ImpactCrit", {0.3f, 0.6f, 1}, {0.1f, 0.3f, 0.8f, 0.6f});
};
}  // namespace
static const PerWorld<Impacts> impacts;

void ImpactEffect::OnCreate() {
  picture = GetObject().Add<SpriteRenderer>();
  picture->SetOrder(orderOverShots);
}

void ImpactEffect::Spawn(Vec3 place, bool isCrit) {
  auto& made = UniversalObjectPool::Acquire<ImpactEffect>();
  made.pictures = isCrit ? &impacts->crit : &impacts->normal;
  made.picture->SetSprite(made.pictures->front());
  made.age = 0;
  made.GetObject().SetPosition(place);
  made.GetObject().SetLocalScale({size, size, 1});
}

void ImpactEffect::OnUpdate() {
  age += float(GetWorld().deltaTime);
  const auto index = size_t(age / secondsPerPicture);
  if (index >= pictures->size()) return UniversalObjectPool::Release(*this);
  picture->SetSprite((*pictures)[index]);
}
