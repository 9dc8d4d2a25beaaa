/*
 * Spends a stone and runs the boost it pays for. Activate stores two end times on the network
 * clock, RunBoost derives both of its timers from boostEndTime, and SetBoost flips the synced flag
 * and has the ship's speed and route brought up to date.
 */
#include "combat/speed_boost_ability.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "world/sail_control.h"
#include "world/ship_route_move.h"

static const Registered<SpeedBoostAbility> registered;

void SpeedBoostAbility::Fields(FieldVisitor& field) {
  field("speedBoostMultiplier", speedBoostMultiplier);
  field("boostDuration", boostDuration);
  field("cooldownDuration", cooldownDuration);
  field("boostActivationLeadTime", boostActivationLeadTime);
  field("effectFrames", effectFrames);
}

static float SecondsUntil(double time) { return float(std::max(time - NetworkTime(), 0.0)); }

float SpeedBoostAbility::GetBoostTimeRemaining() const { return SecondsUntil(boostEndTime); }
float SpeedBoostAbility::GetCooldownRemaining() const { return SecondsUntil(cooldownEndTime); }

void SpeedBoostAbility::Activate() {
  if (GetBoostTimeRemaining() > 0 || GetCooldownRemaining() > 0) return;
  // Comes after the check of the waits, so an order refused for them costs no stone.
  if (Get<PlayerInventory>()->ConsumeAmmo(speedStoneId, 1) == 0) return;
  MarkDirty(GetObject());
  Get<PlayerCurrency>()->lastSpeedBoostActivationTime = GetWorld().time;

  // With the default values the boost ends 0.2 + 4.5 = 4.7 seconds after the order. The cooldown
  // of 8 seconds counts from the order as well, so 3.3 of them are left then.
  boostEndTime = NetworkTime() + boostActivationLeadTime + boostDuration;
  cooldownEndTime = NetworkTime() + cooldownDuration;
  RunBoost();
}

void SpeedBoostAbility::RunBoost() {
  const double left = boostEndTime - NetworkTime();
  if (left <= 0) return;
  // The beginning is counted back from the end: 4.7 seconds left minus 4.5 of boost gives a start
  // in 0.2 seconds.
  After(left - boostDuration, [this] { SetBoost(true); });
  After(left, [this] { SetBoost(false); });
}

void SpeedBoostAbility::SetBoost(bool isActive) {
  // The flag changes before the two calls, so whatever they read of it is already the new state.
  isBoostActive = isActive;
  Get<SailControl>()->ApplySpeedMultiplier();
  Get<ShipRouteMove>()->ServerSendCurrentRouteResync();
}
