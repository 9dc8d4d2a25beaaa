#include <algorithm>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "guilds/guild_island_tower.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "npc/npc_ship_spawner.h"
#include "npc/server_entity_tick_manager.h"
#include "persistence/database_manager.h"
#include "player/player_elite.h"
#include "quests/quest_manager.h"
#include "rankings/player_records.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"
#include "world/server_tropical_system.h"
#include "world/ship_identity.h"

static const Registered<NpcShip> registered;

static constexpr double bossRemains = 5;  // seconds

void NpcShip::Fields(FieldVisitor& field) {
  field("npcName", npcName);
  field("mapId", mapId);
  field("isAdmiralBoss", isAdmiralBoss);
  field("isGuildIslandTower", isGuildIslandTower);
  field("hp", hp);
  field("maxHp", maxHp);
  field("isTropicalBoss", isTropicalBoss);
  field("goldReward", goldReward);
  field("pearlsReward", pearlsReward);
  field("expReward", expReward);
  field("npcDamage", npcDamage);
  field("npcMinDamage", npcMinDamage);
  field("npcMaxDamage", npcMaxDamage);
  field("npcAttackCooldown", npcAttackCooldown);
  field("npcAttackRange", npcAttackRange);
  field("autoAggroOnProximity", autoAggroOnProximity);
  field("proximityAggroRange", proximityAggroRange);
  field("respawnTime", respawnTime);
  field("combatPauseDuration", combatPauseDuration);
}

void NpcShip::OnServerStart() {
  hp = maxHp = std::max(+hp, +maxHp);
  isDead = false;
  Identity()->SetGroup(MapZoneManager::MapIdToGuid(mapId));
  ServerEntityTickManager::RegisterNpc(*this);
  if (auto* wanderer = Get<NpcAutoWander_UseShipRouteMove>())
    ServerEntityTickManager::RegisterNpcWander(*wanderer);
}

void NpcShip::OnServerStop() {
  ServerEntityTickManager::UnregisterNpc(*this);
  if (auto* wanderer = Get<NpcAutoWander_UseShipRouteMove>())
    ServerEntityTickManager::UnregisterNpcWander(*wanderer);
}

bool NpcShip::IsMapAwake() const {
  return mapId->empty() || !MapPlayerTracker::GetShipsInMap(mapId).empty();
}

void NpcShip::ServerTickNpc(float) {
  if (!isDead)
    fight.Tick();
  else if (!isGuildIslandTower && !isAdmiralBoss && !isTropicalBoss && GetWorld().time >= respawnAt)
    Respawn();
}

bool NpcShip::IsFriend(const NetIdentity& ship) const {
  const auto* tower = Get<GuildIslandTower>();
  return tower && tower->IsFriendlyPlayer(ShipIdentity::PlayerIdOf(ship));
}

bool NpcShip::IsFriendlyGuildTowerAttacker(const Connection& attacker) const {
  return attacker.Player() && IsFriend(*attacker.Player());
}

void NpcShip::TakeDamage(int damage, Connection& attacker, bool isCrit, bool showText) {
  const NetIdentity* ship = attacker.Player();
  if (!ServerOnly() || isDead || !ship || IsFriend(*ship)) return;
  const int taken = std::clamp(damage, 0, +hp), playerId = ShipIdentity::PlayerIdOf(*ship);
  hp -= taken;
  fight.OnHit(playerId, taken);
  Get<NpcRouteMove>()->ServerStopImmediate();
  if (auto* tower = Get<GuildIslandTower>()) tower->OnTowerDamaged(playerId, taken);
  IncrementPirateDamageAsync(playerId, taken);
  if (auto* quests = ship->Get<QuestManager>(); quests && taken > 0)
    quests->OnNpcDamaged(npcName, taken);
  if (showText) RpcShowDamageOnNpc(taken, isCrit);
  if (hp == 0) Die(attacker);
}

void NpcShip::Die(Connection& killer) {
  isDead = true;
  respawnAt = GetWorld().time + respawnTime;
  if (isAdmiralBoss || isTropicalBoss) GetWorld().DestroyAfter(GetObject(), bossRemains);

  const NetIdentity& ship = *killer.Player();
  IncrementNpcKillsAsync(ShipIdentity::PlayerIdOf(ship), 1);
  const Vec3 place = GetObject().Position();
  if (auto* event = ServerTropicalSystem::Instance()) {
    if (isTropicalBoss)
      event->OnTropicalBossKilled();
    else if (mapId == ServerTropicalSystem::mapId)
      event->OnTropicalNpcKilled(place);
  } else if (mapId == ServerTropicalSystem::mapId) {
    LogWarning(
        "[NpcShip.Die] NPC ne TropicalMap u vra por ServerTropicalSystem.Instance eshte "
        "null!");
  }
  NpcShipSpawner::NotifyNpcKilled(mapId, npcName, place, *this);

  if (isTropicalBoss || (isAdmiralBoss && mapId == ServerTropicalSystem::mapId))
    GrantMapDesign(killer);
  ShareLoot(killer);
  if (auto* quests = ship.Get<QuestManager>()) quests->OnNpcKilled(npcName);
  if (auto* tower = Get<GuildIslandTower>()) tower->OnTowerKilledServer();
  RpcSinkShip();
  fight.End();
}

void NpcShip::GrantMapDesign(Connection& killer) const {
  auto* ships = killer.Player()->Get<PlayerElite>();
  if (!ships || ships->OwnsElite(EliteDef::RaidMapDesignLevel)) return;
  ships->UnlockElite(EliteDef::RaidMapDesignLevel);
  if (auto* database = GetWorld().FindFirst<DatabaseManager>())
    database->SaveEliteData(ShipIdentity::PlayerIdOf(*killer.Player()), ships->ownedElites.Items(),
                            ships->equippedElite, ships->elitePoints, ships->wornElite);
  TargetRaidMapDesignUnlocked.To(killer);
}

void NpcShip::ShareLoot(const Connection& killer) const {
  fight.Damage().PayOut(
      {goldReward, pearlsReward, expReward}, [&](Connection& player, const Loot& part) {
        TargetShowReward.To(player, part.gold, part.pearls, part.exp, &player == &killer);
      });
}

void NpcShip::ServerRespawnGuildTower() {
  if (ServerOnly() && isGuildIslandTower) Respawn();
}

void NpcShip::Respawn() {
  isDead = false;
  hp = +maxHp;
  fight.End();
  Get<NpcRouteMove>()->ServerReturnHome();
  if (auto* wanderer = Get<NpcAutoWander_UseShipRouteMove>()) wanderer->Rest();
  RpcRespawnAt();
}
