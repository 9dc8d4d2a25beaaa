/*
 * Gives a flying shot a tail of smoke: OnCreate adds the tail and orders the smoke beneath the
 * fire, and Launch starts the flight and then the tail.
 */
#include "combat/burning_shot.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/object.h"

static constexpr int orderOfSmoke = 360, orderOfFire = 372;

void BurningShot::OnCreate() {
  FlyingShot::OnCreate();
  Get<SpriteRenderer>()->SetOrder(orderOfFire);
  tail = GetObject().Add<SmokeTail>();
  tail->SetOrder(orderOfSmoke);
}

void BurningShot::Launch(const Way& way, Vec3 from, Object& target, Object* ship,
                         const Sprite& fire, const Look& look) {
  FlyingShot::Launch(way, {.from = from, .target = target, .ship = ship, .isTied = true}, fire,
                     look.size);
  tail->Begin(look.smoke, ship);
}
