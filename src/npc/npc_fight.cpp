#include "npc/npc_fight.h"

#include <algorithm>

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "persistence/player_snapshot.h"
#include "world/map_player_tracker.h"
#include "world/npc_route_move.h"
#include "world/range_helper.h"
#include "world/ship_identity.h"

static constexpr double lookoutInterval = 0.35;  // seconds between two looks for somebody near

bool NpcFight::Forgives() const {
  return !ship.isGuildIslandTower && !ship.autoAggroOnProximity && !ship.isAdmiralBoss &&
         !ship.isTropicalBoss;
}

void NpcFight::OnHit(int playerId, int taken) {
  isOn = true;
  lastHit = ship.GetWorld().time;
  damage.Add(playerId, taken);
}

void NpcFight::End() {
  isOn = false;
  lastHit = -INFINITY;
  damage.Clear();
}

void NpcFight::Tick() {
  const double now = ship.GetWorld().time;
  const bool wasHit = now - lastHit < ship.combatPauseDuration;
  if (!wasHit && Forgives()) damage.Clear();
  const bool isCalm = damage.IsEmpty() && !ship.autoAggroOnProximity;
  if (!isOn && (isCalm || now < nextLook)) return;
  nextLook = now + lookoutInterval;

  NetIdentity* target = ChooseTarget();
  const bool wasOn = std::exchange(isOn, wasHit || target);
  if (wasOn && !isOn)
    if (auto* wanderer = ship.Get<NpcAutoWander_UseShipRouteMove>()) wanderer->Rest();
  // Who has just been roused looks around once more: a tower then minds others, too.
  if (wasOn && target && now >= nextShot) FireAt(*target);
}

bool NpcFight::HasHitUs(const NetIdentity& other) const {
  return damage.Has(ShipIdentity::PlayerIdOf(other));
}

bool NpcFight::IsTarget(const NetIdentity& other) const {
  if (!RangeHelper::IsInEllipseRange(ship.GetObject().Position(), other.GetObject().Position(),
                                     ship.npcAttackRange))
    return false;
  const auto* health = other.Get<PlayerHealth>();
  return health && !health->isDead && HasItsStoredState(other.GetObject()) && !ship.IsFriend(other);
}

// Any of those who hit it, or else any of the others that it minds, whose players are there if
// possible. A tower in a fight minds everybody alike.
NetIdentity* NpcFight::ChooseTarget() const {
  struct Choice {
    NetIdentity* ship = nullptr;
    int count = 0;
    void Add(NetIdentity& other, Random& random) {
      if (random.Int(0, ++count) == 0) ship = &other;
    }
  } enemies, strangers, abandoned;
  const bool mindsAll = ship.isGuildIslandTower && isOn;
  const float lookout = isOn ? ship.npcAttackRange : ship.proximityAggroRange;
  const Vec3 here = ship.GetObject().Position();
  const auto look = [&](NetIdentity& other) {
    if (!IsTarget(other)) return;
    const bool isNear = ship.autoAggroOnProximity &&
                        RangeHelper::IsInEllipseRange(here, other.GetObject().Position(), lookout);
    if (!mindsAll && HasHitUs(other))
      enemies.Add(other, ship.GetWorld().random);
    else if (mindsAll || isNear)
      (other.Owner() ? strangers : abandoned).Add(other, ship.GetWorld().random);
  };
  for (NetIdentity* other : MapPlayerTracker::GetShipsInMap(ship.mapId)) look(*other);
  for (const Choice& choice : {enemies, strangers, abandoned})
    if (choice.ship) return choice.ship;
  return nullptr;
}

void NpcFight::FireAt(NetIdentity& target) {
  const double now = ship.GetWorld().time;
  nextShot = now + ship.npcAttackCooldown;
  ship.Get<NpcRouteMove>()->ServerStopImmediate();
  if (auto* cannons = target.Get<NpcClickAttack>()) cannons->lastCombatTime = now;
  const int low = std::max(ship.npcMinDamage > 0 ? ship.npcMinDamage : ship.npcDamage, 1);
  const int high = ship.npcMaxDamage > 0 ? ship.npcMaxDamage : ship.npcDamage;
  const auto hit = target.Get<PlayerHealth>()->TakeDamageFromNpc(
      ship.GetWorld().random.IntIncluding(low, std::max(low, high)), ship.npcName,
      std::clamp(RoundHalfEven(float(ship.hp) / float(ship.maxHp) * 100), 0, 100));
  ship.RpcNpcShootCannonball(target, hit.damage, hit.armorUsed);
}
