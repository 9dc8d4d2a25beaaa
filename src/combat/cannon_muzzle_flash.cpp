/*
 * Shows a flash at a cannon's muzzle and blows puffs of smoke from it. Spawn takes a flash from
 * the pool, sets its state anew and emits the puffs; OnLateUpdate then moves, grows and fades it
 * until it goes back to the pool. The flash follows its ship, while the smoke of a whole world
 * goes into one shared particle object.
 */
#include "combat/cannon_muzzle_flash.h"

#include "client/shell/game_keybinds.h"
#include "client/view/universal_object_pool.h"
#include "combat/effect_pictures.h"
#include "engine/draw/particles.h"
#include "engine/draw/sprite_renderer.h"

static constexpr float lifetime = 0.16f, firstSize = 0.6f, growth = 1.8f;  // a second
static constexpr int orderBehindShips = 9, orderBeforeShips = 11;
static constexpr int puffs = 3;

namespace {
struct Flash {
  Sprite sprite = LoadEffectPicture("Projectiles/MuzzleFlash/cannon_muzzle", 32, {1, 0.95f, 0.55f},
                                    {1, 0.5f, 0.1f});
};
}  // namespace
static const PerWorld<Flash> flash;

// The smoke of all cannons. It stays where it was fired and drifts apart.
static Particles& Smoke() {
  static const PerWorld<Ref<Particles>> smoke;
  if (!*smoke) {
    Particles& made = World::Current().Create("GunSmoke").Add<Particles>();
    made.SetOrder(orderBeforeShips);
    made.limit = 400;
    made.size = {{0, 0.4f}, {0.3f, 1}, {1, 1.7f}};
    made.opacity = {{0, 0}, {0.1f, 1}, {1, 0}};
    *smoke = made;
  }
  return **smoke;
}

void CannonMuzzleFlash::OnCreate() {
  picture = GetObject().Add<SpriteRenderer>();
  picture->SetSprite(flash->sprite);
}

void CannonMuzzleFlash::Spawn(Vec3 muzzle, Vec2 fireDir, Object* ship) {
  if (!GameKeybinds::Get().CannonFireEffectEnabled) return;
  auto& made = UniversalObjectPool::Acquire<CannonMuzzleFlash>();
  made.ship = ship;
  // Keeps the offset from the ship so that the flash can ride along; without a ship it stays at
  // the muzzle.
  made.fromShip = ship ? muzzle - ship->Position() : Vec3();
  made.age = 0;
  // A shot up the screen leaves from the far side of the ship, so its flash lies beneath the hull.
  made.picture->SetOrder(fireDir.y > 0 ? orderBehindShips : orderBeforeShips);
  made.GetObject().SetPosition(muzzle);
  // Radians to degrees: a shot straight up, (0, 1), turns the picture by 90.
  made.GetObject().SetLocalRotation(std::atan2(fireDir.y, fireDir.x) * 57.29578f);

  Random& random = made.GetWorld().random;
  for (int i = 0; i < puffs; ++i)
    Smoke().Emit({.position = muzzle.XY() + fireDir * random.Float(0.1f, 0.35f),
                  .velocity = fireDir * random.Float(0.1f, 0.5f) + Vec2{0, 0.1f},
                  .life = random.Float(0.6f, 1.1f),
                  .size = random.Float(0.2f, 0.4f),
                  .color = {0.92f, 0.92f, 0.9f, 0.4f}});
}

void CannonMuzzleFlash::OnLateUpdate() {
  if (age >= lifetime) return UniversalObjectPool::Release(*this);
  if (ship) GetObject().SetPosition(ship->Position() + fromShip);
  // Grows from 0.6 to 0.6 * (1 + 1.8 * 0.16), about 0.77, by the end.
  const float size = firstSize * (1 + growth * age);
  GetObject().SetLocalScale({size, size, 1});
  picture->SetTint({1, 1, 1, 1 - age / lifetime});
  // Counted last, so that even a long frame shows the flash once at full strength.
  age += float(GetWorld().deltaTime);
}
