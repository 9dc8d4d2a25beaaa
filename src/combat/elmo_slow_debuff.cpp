/*
 * Slows a ship for a while and shows lightning on it. ApplySlow sets the end, changes the speed
 * and schedules the change back; StartClientEffect sets the end too, but spawns lightning instead
 * of touching the speed.
 */
#include "combat/elmo_slow_debuff.h"

#include <algorithm>

#include "combat/elmo_lightning_effect.h"
#include "combat/elmo_projectile.h"
#include "engine/world.h"
#include "net/network.h"
#include "world/npc_route_move.h"
#include "world/sail_control.h"

static constexpr float slowest = 0.01f;
static constexpr double leastTimeForLightning = 0.5;

float ElmoSlowDebuff::GetSlowTimeRemaining() const {
  return float(std::max(end - GetWorld().time, 0.0));
}

void ElmoSlowDebuff::ApplySlow(float seconds) {
  end = GetWorld().time + seconds;
  // A hit during a slow only moves the end: slowing again would store the slowed speed as the full
  // one, and the ship would never get it back.
  if (ending.IsRunning())
    ending.Stop();
  else
    ChangeSpeed(true);
  ending = After(seconds, [this] { ChangeSpeed(false); });
}

void ElmoSlowDebuff::ChangeSpeed(bool isSlow) {
  if (auto* sails = Get<SailControl>()) return sails->ApplySpeedMultiplier();
  auto* npc = Get<NpcRouteMove>();
  if (!npc) return;
  if (isSlow) fullSpeed = npc->speedMultiplier;
  npc->speedMultiplier = isSlow ? std::max(fullSpeed * speedFactor, slowest) : fullSpeed;
}

void ElmoSlowDebuff::StartClientEffect(float seconds) {
  end = GetWorld().time + seconds;
  if (GetWorld().headless) return;
  // Takes away the earlier lightning, so that a new hit replaces it.
  OnDestroy();
  lightning = ElmoLightningEffect::Spawn(GetObject(), seconds);
}

void ElmoSlowDebuff::OnDestroy() {
  if (lightning) GetWorld().Destroy(&lightning->GetObject());
}

void ElmoSlowDebuff::OnEndTimeChanged(Object& ship, double end) {
  // Here the end is on the network's clock, unlike the member of that name, so only the time left
  // is passed on.
  const double left = end - NetworkTime();
  if (left > leastTimeForLightning && !ElmoProjectile::HasActiveProjectileFor(ship))
    ship.GetOrAdd<ElmoSlowDebuff>().StartClientEffect(float(left));
}
