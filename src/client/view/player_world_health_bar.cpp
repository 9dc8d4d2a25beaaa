/*
 * Takes the bar's numbers from the PlayerHealth on the same object, or a default HitPoints where
 * there is none.
 */
#include "client/view/player_world_health_bar.h"

#include "combat/player_health.h"
#include "engine/object.h"

static const Registered<PlayerWorldHealthBar> registered;

auto PlayerWorldHealthBar::ReadHitPoints() const -> HitPoints {
  const auto* health = Get<PlayerHealth>();
  return health ? HitPoints{health->hp, health->maxHp} : HitPoints();
}
