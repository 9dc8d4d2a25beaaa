/*
 * Carries a player's running times from a ship that leaves to the next one. Keep and Resume share
 * one list of fields in ForEach and differ only in the direction of the copy. The ends are points
 * in time and not remainders, so they go on running while the player is away.
 */
#include "combat/running_times.h"

#include <unordered_map>

#include "combat/elmo_slow_debuff.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/rocket_attack_system.h"
#include "combat/speed_boost_ability.h"
#include "engine/world.h"
#include "world/ship_identity.h"

namespace {
struct Times {
  Cooldown cannons, harpoon;
  double rocket, elmo, boost, stone, slowness, damage, combat;
};
const PerWorld<std::unordered_map<int, Times>> kept;  // by player

// A new time needs a field in Times and a line here; both directions then follow. The ship must
// have all five components.
void ForEach(Object& ship, Times& times, auto copy) {
  auto& cannons = *ship.Get<NpcClickAttack>();
  auto& rockets = *ship.Get<RocketAttackSystem>();
  auto& stone = *ship.Get<SpeedBoostAbility>();
  auto& health = *ship.Get<PlayerHealth>();
  copy(cannons.reloading, times.cannons);
  copy(ship.Get<HarpoonAttackSystem>()->reloading, times.harpoon);
  copy(rockets.cooldownEndTime, times.rocket);
  copy(rockets.elmoCooldownEndTime, times.elmo);
  copy(stone.boostEndTime, times.boost);
  copy(stone.cooldownEndTime, times.stone);
  copy(health.elmoEndServerTime, times.slowness);
  copy(health.lastDamagedTime, times.damage);
  copy(cannons.lastCombatTime, times.combat);
}
}  // namespace

void RunningTimes::Keep(Object& ship) {
  // Keeping twice overwrites the earlier times.
  ForEach(ship, (*kept)[ship.Get<ShipIdentity>()->playerId],
          [](const auto& ofShip, auto& time) { time = ofShip; });
}

void RunningTimes::Resume(Object& ship) {
  // Taking the entry out means that it is resumed once at most. A player without one keeps the new
  // ship's own values.
  auto times = kept->extract(ship.Get<ShipIdentity>()->playerId);
  if (!times) return;
  ForEach(ship, times.mapped(), [](auto& ofShip, const auto& time) { ofShip = time; });
  ship.Get<SpeedBoostAbility>()->RunBoost();
  const double slowFor = ship.Get<PlayerHealth>()->elmoEndServerTime - NetworkTime();
  // Slows only for the rest: with an end at 107 and the clock at 103, 4 s.
  if (slowFor > 0) ship.GetOrAdd<ElmoSlowDebuff>().ApplySlow(float(slowFor));
}
