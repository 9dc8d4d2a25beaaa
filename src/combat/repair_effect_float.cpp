/*
 * Shows one pooled star picture that rises and fades. Spawn takes an instance from the pool and
 * sets it up, OnUpdate moves it and hands it back after its lifetime.
 */
#include "combat/repair_effect_float.h"

#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "engine/draw/sprite_renderer.h"

static constexpr float lifetime = 1.2f, speed = 0.5f;  // world units a second
static constexpr float size = 0.9f, opacity = 0.8f;
static constexpr int orderOverShips = 15;

namespace {
struct Stars {
  std::vector<Sprite> pictures =
      LoadEffectPictures("healtheffect", {0.8f, 1, 0.8f}, {0.3f, 0.8f, 0.3f});
};
}  // namespace
static const PerWorld<Stars> stars;

void RepairEffectFloat::OnCreate() {
  picture = GetObject().Add<SpriteRenderer>();
  picture->SetOrder(orderOverShips);
  GetObject().SetLocalScale({size, size, 1});
}

void RepairEffectFloat::Spawn(Vec3 place) {
  auto& made = UniversalObjectPool::Acquire<RepairEffectFloat>();
  const auto& pictures = stars->pictures;
  // Int leaves out its upper bound, so the size itself is never drawn as an index.
  made.picture->SetSprite(pictures[size_t(made.GetWorld().random.Int(0, int(pictures.size())))]);
  made.picture->SetTint({1, 1, 1, opacity});
  made.GetObject().SetPosition(place);
  // A reused instance still has the age at which it was released and would vanish at its first
  // update.
  made.age = 0;
}

void RepairEffectFloat::OnUpdate() {
  const auto passed = float(GetWorld().deltaTime);
  age += passed;
  if (age >= lifetime) return UniversalObjectPool::Release(*this);
  GetObject().SetLocalPosition(GetObject().LocalPosition() + Vec3(0, speed * passed));
  // At age 0.6 half the life is over, so opacity is 0.8 * 0.5 = 0.4.
  picture->SetTint({1, 1, 1, opacity * (1 - age / lifetime)});
}
