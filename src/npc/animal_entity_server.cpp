/*
 * Keeps an animal's life on the server: hits lower hp and are noted per player in damage, the last
 * one leads to Die, and ServerTickAnimal counts down to Respawn. isDead steers this: while it is
 * set, hits are refused and the respawn timer may run. OnServerStart fills hp and registers the
 * animal with ServerEntityTickManager, and OnServerStop takes it out again.
 */
#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "npc/animal_entity.h"
#include "npc/animal_spawner.h"
#include "npc/server_entity_tick_manager.h"
#include "quests/quest_manager.h"
#include "rankings/player_records.h"
#include "visibility/match_distance_interest_management.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static const Registered<AnimalEntity> registered;

void AnimalEntity::Fields(FieldVisitor& field) {
  field("animalName", animalName);
  field("mapId", mapId);
  field("hp", hp);
  field("maxHp", maxHp);
  field("minGoldReward", minGoldReward);
  field("maxGoldReward", maxGoldReward);
  field("minExpReward", minExpReward);
  field("maxExpReward", maxExpReward);
  field("respawnTime", respawnTime);
  field("combatPauseDuration", combatPauseDuration);
  field("spawnSprites", spawnSprites);
}

void AnimalEntity::ServerChooseRandomSpawnSprite() {
  if (!spawnSprites.empty())
    selectedSpawnSpriteIndex = GetWorld().random.Int(0, int(spawnSprites.size()));
}

void AnimalEntity::OnServerStart() {
  hp = +maxHp;
  isDead = false;
  Identity()->SetGroup(MapZoneManager::MapIdToGuid(mapId));
  ServerEntityTickManager::RegisterAnimal(*this);
}
void AnimalEntity::OnServerStop() { ServerEntityTickManager::UnregisterAnimal(*this); }

bool AnimalEntity::IsInCombat() const {
  return IsServerActive() && !isDead && GetWorld().time - lastHitTime < combatPauseDuration;
}

void AnimalEntity::TakeDamage(int amount, Connection& attacker) {
  if (!ServerOnly() || isDead) return;
  // No hit takes more than is left: 50 against 30 hp counts as 30, so overkill earns no larger
  // share and hp stops at exactly 0, which the test for death below relies on. A negative amount
  // becomes 0.
  const int taken = std::clamp(amount, 0, +hp);
  hp -= taken;
  lastHitTime = GetWorld().time;
  if (const NetIdentity* ship = attacker.Player())
    damage.Add(ShipIdentity::PlayerIdOf(*ship), taken);
  RpcShowDamageOnAnimal(taken);
  if (hp == 0) Die(attacker);
}

void AnimalEntity::Die(Connection& killer) {
  isDead = true;
  respawnTimer = respawnTime;
  Random& random = GetWorld().random;
  // One draw for the whole animal, which PayOut then splits by damage. Clear has to wait until
  // after it, or nobody would be paid; without Clear, old hits would count in the next life.
  damage.PayOut({.gold = random.IntIncluding(minGoldReward, maxGoldReward),
                 .exp = random.IntIncluding(minExpReward, maxExpReward)},
                [&](Connection& player, const Loot& part) {
                  TargetShowReward.To(player, part.gold, part.exp, &player == &killer);
                });
  damage.Clear();
  if (const NetIdentity* ship = killer.Player()) {
    IncrementMonsterKillsAsync(ShipIdentity::PlayerIdOf(*ship), 1);
    if (auto* quests = ship->Get<QuestManager>()) quests->OnNpcKilled(animalName);
  }
  RpcSinkAnimal();
}

void AnimalEntity::ServerTickAnimal(float seconds) {
  // On a map without players the timer stands still, so a dead animal there waits until somebody
  // is on the map again. An empty map id skips that test.
  if (!isDead || (!mapId->empty() && !MapPlayerTracker::HasPlayersInMap(mapId))) return;
  respawnTimer -= seconds;
  if (respawnTimer <= 0) Respawn();
}

void AnimalEntity::Respawn() {
  isDead = false;
  hp = +maxHp;
  if (const BoxCollider* sea = MapZoneManager::GetMapBounds(mapId))
    GetObject().SetPosition(AnimalSpawner::GetRandomGridPosition(sea, {}, 0, mapId));
  MatchDistanceInterestManagement::NotifyIdentityMoved(*Identity());
  RpcRespawnAnimal(GetObject().Position());
}
