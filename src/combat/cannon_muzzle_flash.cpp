#include "combat/cannon_muzzle_flash.h"

#include "client/shell/game_keybinds.h"
#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "engine/draw/sprite_renderer.h"

static constexpr float lifetime = 0.16f, firstSize = 0.35f, growth = 1.8f;  // a second
static constexpr int orderBelowShips = 9;

namespace {
struct Flash {
  Sprite sprite = Sprites::Load("Projectiles/MuzzleFlash/cannon_muzzle");
  Flash() {
    if (!sprite) sprite = MakeDisc(32, {1, 0.95f, 0.55f}, {1, 0.5f, 0.1f});
  }
};
}  // namespace
static const PerWorld<Flash> flash;

void CannonMuzzleFlash::OnCreate() {
  picture = GetObject().Add<SpriteRenderer>();
  picture->SetSprite(flash->sprite);
  picture->SetOrder(orderBelowShips);
}

void CannonMuzzleFlash::Spawn(Vec3 muzzle, Vec2 fireDir, Object* ship) {
  if (!GameKeybinds::Get().CannonFireEffectEnabled) return;
  auto& made = UniversalObjectPool::Acquire<CannonMuzzleFlash>();
  made.ship = ship;
  made.fromShip = ship ? muzzle - ship->Position() : Vec3();
  made.age = 0;
  made.GetObject().SetPosition(muzzle);
  made.GetObject().SetLocalRotation(std::atan2(fireDir.y, fireDir.x) * 57.29578f);
}

void CannonMuzzleFlash::OnLateUpdate() {
  if (age >= lifetime) return UniversalObjectPool::Release(*this);
  if (ship) GetObject().SetPosition(ship->Position() + fromShip);
  const float size = firstSize * (1 + growth * age);
  GetObject().SetLocalScale({size, size, 1});
  picture->SetTint({1, 1, 1, 1 - age / lifetime});
  age += float(GetWorld().deltaTime);
}
