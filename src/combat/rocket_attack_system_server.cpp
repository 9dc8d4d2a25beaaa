/*
 * Decides on the server whether a rocket or Elmo's Fire may be shot, and what it does. Each
 * command first finds a permitted target, then calls Launch, which uses up the rocket and starts
 * the cooldown, and only then applies damage or slowness and tells the observers. That order
 * matters: after Launch succeeds the rocket is spent, so every reason to refuse must be tested
 * before or within it.
 */
#include <algorithm>

#include "combat/elmo_slow_debuff.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/rocket_attack_system.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "guilds/guild_island_system.h"
#include "market/rocket_type_def.h"
#include "npc/npc_ship.h"
#include "persistence/player_snapshot.h"
#include "player/player_inventory.h"
#include "rankings/player_records.h"
#include "world/map_zone_manager.h"
#include "world/range_helper.h"
#include "world/ship_identity.h"

static const Registered<RocketAttackSystem> registered;

static constexpr int damageSpread = 100;

PlayerHealth* RocketAttackSystem::FindPlayer(const Ref<NetIdentity>& target) const {
  // A ship can't be its own target.
  auto* health = target && target != Identity() ? target->Get<PlayerHealth>() : nullptr;
  // The null test comes first because the rest reads through the pointer. Neither ship may be on a
  // PvE map, and neither may be dead.
  const bool isAllowed = health && health->hp > 0 && HasItsStoredState(target->GetObject()) &&
                         !Get<PlayerHealth>()->isDead &&
                         !MapZoneManager::IsPveMapId(Get<MapZoneManager>()->currentMapId) &&
                         !MapZoneManager::IsPveMapId(target->Get<MapZoneManager>()->currentMapId);
  return isAllowed ? health : nullptr;
}

NpcShip* RocketAttackSystem::FindNpc(const Ref<NetIdentity>& target,
                                     const Connection& player) const {
  auto* ship = target ? target->Get<NpcShip>() : nullptr;
  // Unlike with players, the map isn't tested here, so rockets work against computer ships on PvE
  // maps.
  const bool isAllowed = ship && ship->hp > 0 && !Get<PlayerHealth>()->isDead &&
                         !ship->IsFriendlyGuildTowerAttacker(player);
  return isAllowed ? ship : nullptr;
}

// Uses one up, if it is ready and reaches the target.
bool RocketAttackSystem::Launch(const char* rocketId, const NetIdentity& target) {
  auto& inventory = *Get<PlayerInventory>();
  // Refusals for cooldown and range are reported to the client; a lack of rockets is not. None of
  // them costs anything.
  if (!inventory.HasRocket(rocketId)) return false;
  if (const float remaining = CooldownRemaining(rocketId); remaining > 0) {
    TargetRocketCooldownRemaining(rocketId, remaining);
    return false;
  }
  if (!RangeHelper::IsInEllipseRange(GetObject().Position(), target.GetObject().Position(),
                                     RocketTypeDef::GetRange(rocketId))) {
    TargetRocketOutOfRange();
    return false;
  }
  inventory.ConsumeRocket(rocketId, 1);
  // Cooldowns run on the network clock, which the client reads too, while lastCombatTime uses the
  // world's clock. The two must not be mixed.
  EndOfCooldown(rocketId) = NetworkTime() + RocketTypeDef::GetCooldown(rocketId);
  Get<NpcClickAttack>()->lastCombatTime = GetWorld().time;
  MarkDirty(GetObject());
  return true;
}

static int RollDamage(Random& random) {
  const int least = RocketTypeDef::GetDamage(RocketAttackSystem::ROCKET_ID);
  // Both ends are possible: a base of 500 gives 500 to 600.
  return random.IntIncluding(least, least + damageSpread);
}

void RocketAttackSystem::FireRocketAtPlayer(Connection& player, Ref<NetIdentity> target) {
  PlayerHealth* health = FindPlayer(target);
  if (!health || !Launch(ROCKET_ID, *target)) return;
  // Launch has marked the shooter as in combat; this marks the player who is hit as well.
  target->Get<NpcClickAttack>()->lastCombatTime = GetWorld().time;
  // The damage that TakeRocketDamage returns, not the roll, is what gets recorded and shown.
  const int damage = health->TakeRocketDamage(RollDamage(GetWorld().random), player).damage;
  IncrementPvpDamageAsync(ShipIdentity::PlayerIdOf(*this), damage);
  RpcShowRocket(GetObject().Position(), target, damage);
}

void RocketAttackSystem::FireRocketAtNpc(Connection& player, Ref<NetIdentity> target) {
  NpcShip* ship = FindNpc(target, player);
  if (!ship || !Launch(ROCKET_ID, *target)) return;
  const float bonus =
      GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(ShipIdentity::PlayerIdOf(*this));
  // A bonus of 20 percent turns a roll of 500 into 600. A result halfway between two whole numbers
  // goes to the even one, so 502.5 becomes 502.
  const int damage = RoundHalfEven((bonus / 100 + 1) * float(RollDamage(GetWorld().random)));
  ship->TakeDamage(damage, player, false, false);
  RpcShowRocket(GetObject().Position(), target, damage);
}

void RocketAttackSystem::FireElmoAtPlayer(Connection&, Ref<NetIdentity> target) {
  PlayerHealth* health = FindPlayer(target);
  if (!health || !Launch(ELMO_ID, *target)) return;
  target->Get<NpcClickAttack>()->lastCombatTime = GetWorld().time;
  target->GetObject().GetOrAdd<ElmoSlowDebuff>().ApplySlow();
  // ApplySlow slows the ship here; the end time on the network clock is what clients and a later
  // login go by.
  health->elmoEndServerTime = NetworkTime() + ElmoSlowDebuff::slowTime;
  RpcShowElmo(GetObject().Position(), target);
}

void RocketAttackSystem::FireElmoAtNpc(Connection& player, Ref<NetIdentity> target) {
  NpcShip* ship = FindNpc(target, player);
  // FindNpc lets PvE maps pass, so Elmo's Fire needs its own test, and before Launch, or the shot
  // would be spent for nothing.
  if (!ship || MapZoneManager::IsPveMapId(Get<MapZoneManager>()->currentMapId) ||
      !Launch(ELMO_ID, *target))
    return;
  target->GetObject().GetOrAdd<ElmoSlowDebuff>().ApplySlow();
  ship->elmoEndServerTime = NetworkTime() + ElmoSlowDebuff::slowTime;
  RpcShowElmo(GetObject().Position(), target);
}
