/*
 * Drives one bot as a state machine: each AITick runs the method of the present state, which acts
 * and may choose the state for the next tick. Init has to come first, since the ticks use its
 * manager, ship and home. Patrol and Chase look for targets in the manager's list of humans,
 * Attack keeps the one it has, and Retreat uses it only as the point to flee from.
 */
#include "admin/bot_ai_controller.h"

#include <algorithm>

#include "admin/bot_manager.h"
#include "combat/player_health.h"
#include "combat/speed_boost_ability.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "market/item_catalogue.h"
#include "market/market_ui.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/range_helper.h"
#include "world/ship_route_move.h"

static const Registered<BotAIController> registered;

static constexpr float mendedHpPct = 0.6f;  // beyond it a fleeing bot turns back

void BotAIController::Fields(FieldVisitor& field) {
  field("aggroRange", aggroRange);
  field("retreatHpPct", retreatHpPct);
  field("patrolRadius", patrolRadius);
  field("retargetInterval", retargetInterval);
  field("minAttackReload", minAttackReload);
  field("speedBoostCooldown", speedBoostCooldown);
}

void BotAIController::Init(BotManager& newManager, const std::string& newMapId) {
  manager = newManager;
  mapId = newMapId;
  home = GetObject().Position().XY();
  ship = Get<ShipRouteMove>();
}

void BotAIController::AITick() {
  if (Get<PlayerHealth>()->isDead) return;
  // Tested ahead of the switch, so low hit points override whatever the bot was doing. With 1000
  // at most it flees below 200 and turns back only above 600; the gap stops it from wavering at
  // one threshold.
  if (HpFraction() < retreatHpPct) state = State::Retreat;
  switch (state) {
    case State::Patrol:
      return Patrol();
    case State::Chase:
      return Chase();
    case State::Attack:
      return Attack();
    case State::Retreat:
      return Retreat();
  }
}

// The cooldown is begun only once the ship has stopped, because && tests that first. The next
// course then comes 2 to 5 seconds after this one at the earliest.
void BotAIController::Patrol() {
  AcquireTargetIfDue();
  Random& random = GetWorld().random;
  if (target)
    state = State::Chase;
  else if (!ship->netMoving && cruise.TryBegin(random.Float(2, 5)))
    ship->ServerSetTarget(home + random.InUnitCircle() * patrolRadius);
}

void BotAIController::Chase() {
  AcquireTargetIfDue();
  if (!target || DistanceTo(*target) > aggroRange) {
    ClearTarget();
    state = State::Patrol;
  } else if (IsInReach()) {
    state = State::Attack;
  } else {
    ship->ServerSetTarget(target->GetObject().Position().XY());
    TryUseSpeedBoost();
  }
}

void BotAIController::Attack() {
  // Must come before IsInReach, which uses the target unchecked.
  if (!target || !IsPrey(*target)) {
    ClearTarget();
    state = State::Patrol;
  } else if (!IsInReach()) {
    state = State::Chase;
  } else {
    if (ship->netMoving) ship->StopMove_Server("bot-attack");
    Fire();
  }
}

void BotAIController::Retreat() {
  if (!ship->netMoving) {
    const Vec2 here = GetObject().Position().XY();
    const Vec2 away = here - (target ? target->GetObject().Position().XY() : home);
    const float distance = away.Length();
    // Near zero the direction cannot be had by dividing, so a random one serves. Otherwise a bot
    // at (10, 0) with its hunter at (7, 4) gets away = (3, -4), length 5, and with radius 25
    // steers for (25, -20).
    ship->ServerSetTarget(here +
                          (distance < 0.1f ? GetWorld().random.InUnitCircle() : away / distance) *
                              patrolRadius);
  }
  TryUseSpeedBoost();
  if (HpFraction() <= mendedHpPct) return;
  ClearTarget();
  state = State::Patrol;
}

void BotAIController::AcquireTargetIfDue() {
  // Without a target the search runs on every call; the interval only holds back a bot that has
  // one.
  if (target && !retarget.TryBegin(retargetInterval)) return;
  ClearTarget();
  float nearest = aggroRange;
  for (const auto& human : manager->GetHumanPlayersCached()) {
    if (!human || !IsPrey(*human)) continue;
    if (const float distance = DistanceTo(*human); distance < nearest) {
      nearest = distance;
      target = human;
    }
  }
}

bool BotAIController::IsPrey(const ShipRouteMove& other) const {
  return other.Get<MapZoneManager>()->currentMapId == mapId && !other.Get<PlayerHealth>()->isDead;
}

float BotAIController::DistanceTo(const ShipRouteMove& other) const {
  return (other.GetObject().Position() - GetObject().Position()).Length();
}

bool BotAIController::IsInReach() const {
  return RangeHelper::IsInEllipseRange(GetObject().Position(), target->GetObject().Position(),
                                       Get<PlayerInventory>()->GetMaxRange(Get<MarketUI>()));
}

void BotAIController::TryUseSpeedBoost() {
  if (!boost.TryBegin(speedBoostCooldown)) return;
  auto& inventory = *Get<PlayerInventory>();
  if (!inventory.HasAmmo(SpeedBoostAbility::speedStoneId))
    inventory.AddAmmo(std::string(SpeedBoostAbility::speedStoneId), manager->speedStoneCount);
  Get<SpeedBoostAbility>()->Activate();
}

void BotAIController::Fire() {
  auto& inventory = *Get<PlayerInventory>();
  // The longer time counts: with guns that reload in 0.8 seconds the bot still waits 1.5.
  if (!reload.TryBegin(std::max(inventory.GetEffectiveReload(Get<MarketUI>()), minAttackReload)))
    return;
  const std::string& ammo = manager->defaultAmmoId;
  const int rounds = inventory.ConsumeAmmo(ammo, inventory.GetActiveCount());
  // The reload has already begun, so refilling costs the bot this shot.
  if (rounds == 0) return inventory.AddAmmo(ammo, manager->defaultAmmoCount);
  target->Get<PlayerHealth>()->TakeDamageFromNpc(rounds * AmmoTypeDef::GetDamage(ammo),
                                                 ship->playerName,
                                                 PlayerHealth::GetHealthPercent(*ship->Identity()));
}

float BotAIController::HpFraction() const {
  const auto& health = *Get<PlayerHealth>();
  // At least 1 keeps the division defined, and the floats keep 150 of 1000 from becoming 0.
  return float(health.hp) / float(std::max(+health.maxHp, 1));
}
