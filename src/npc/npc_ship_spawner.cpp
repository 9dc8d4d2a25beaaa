#include "npc/npc_ship_spawner.h"

#include <algorithm>

#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/grid.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "guilds/guild_island_spawner.h"
#include "net/net_server.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "protocol/notice_messages.h"
#include "world/edge_spawn_safety.h"
#include "world/map_zone_manager.h"

static const Registered<NpcShipSpawner> registered;

static constexpr int searchedCells = 64;

void NpcType::Fields(FieldVisitor& field) {
  field("template", templateName);
  field("npcName", npcName);
  field("count", count);
  field("hp", hp);
  field("gold", gold);
  field("pearls", pearls);
  field("exp", exp);
  field("npcDamage", npcDamage);
  field("npcMinDamage", npcMinDamage);
  field("npcMaxDamage", npcMaxDamage);
  field("npcAttackCooldown", npcAttackCooldown);
  field("npcAttackRange", npcAttackRange);
  field("autoAggroOnProximity", autoAggroOnProximity);
  field("proximityAggroRange", proximityAggroRange);
}

void NpcAdmiralSpawnRule::Fields(FieldVisitor& field) {
  field("triggerNpcName", triggerNpcName);
  field("targetMapId", targetMapId);
  field("linkedMapIds", linkedMapIds);
  field("killsRequired", killsRequired);
  field("onlyOneAdmiralAlive", onlyOneAdmiralAlive);
  field("resetCounterOnSpawn", resetCounterOnSpawn);
  field("admiralTemplate", admiral.templateName);
  field("admiralName", admiral.npcName);
  field("admiralHp", admiral.hp);
  field("admiralGold", admiral.gold);
  field("admiralPearls", admiral.pearls);
  field("admiralExp", admiral.exp);
  field("admiralDamage", admiral.npcDamage);
  field("admiralMinDamage", admiral.npcMinDamage);
  field("admiralMaxDamage", admiral.npcMaxDamage);
  field("admiralAttackCooldown", admiral.npcAttackCooldown);
  field("admiralAttackRange", admiral.npcAttackRange);
}

void NpcShipSpawner::Fields(FieldVisitor& field) {
  MapSpawner::Fields(field);
  field("npcTypes", npcTypes);
  field("admiralRules", admiralRules);
}

void NpcType::SetUp(NpcShip& ship, const std::string& map) const {
  ship.npcName = npcName;
  ship.mapId = map;
  ship.hp = ship.maxHp = hp;
  ship.goldReward = gold;
  ship.pearlsReward = pearls;
  ship.expReward = exp;
  ship.npcDamage = npcDamage;
  ship.npcMinDamage = npcMinDamage;
  ship.npcMaxDamage = npcMaxDamage;
  ship.npcAttackCooldown = npcAttackCooldown;
  ship.npcAttackRange = npcAttackRange;
  ship.autoAggroOnProximity = autoAggroOnProximity;
  ship.proximityAggroRange = proximityAggroRange > 0 ? proximityAggroRange : npcAttackRange;
}

auto NpcShipSpawner::Kinds() const -> std::vector<Kind> {
  std::vector<Kind> kinds;
  for (const NpcType& type : npcTypes)
    kinds.push_back(
        {type.npcName, type.templateName, type.count,
         [&type](Object& ship, const std::string& map) { type.SetUp(*ship.Get<NpcShip>(), map); }});
  return kinds;
}

void NpcShipSpawner::NotifyNpcKilled(const std::string& killedMapId, const std::string& npcName,
                                     Vec3 deathPosition, NpcShip& dead) {
  if (!IsServerActive() || killedMapId.empty() || npcName.empty()) return;
  World::Current().ForEach<NpcShipSpawner>([&](NpcShipSpawner& spawner) {
    if (!spawner.IsRunning()) return;
    for (NpcAdmiralSpawnRule& rule : spawner.admiralRules)
      spawner.Count(rule, killedMapId, npcName, deathPosition, dead);
  });
}

bool NpcShipSpawner::Tracks(const NpcAdmiralSpawnRule& rule, const std::string& map) const {
  return EqualsIgnoreCase(map, IsBlank(rule.targetMapId) ? mapId : rule.targetMapId) ||
         std::ranges::any_of(rule.linkedMapIds,
                             [&](auto& linked) { return EqualsIgnoreCase(map, linked); });
}

void NpcShipSpawner::Count(NpcAdmiralSpawnRule& rule, const std::string& map,
                           const std::string& npcName, Vec3 place, NpcShip& dead) {
  const bool wasItsAdmiral = rule.activeAdmiral == &dead;
  if (rule.activeAdmiral && rule.activeAdmiral->isDead) rule.activeAdmiral = nullptr;
  if (wasItsAdmiral || (rule.onlyOneAdmiralAlive && rule.activeAdmiral) || !Tracks(rule, map) ||
      !EqualsIgnoreCase(npcName, rule.triggerNpcName))
    return;
  const int required = std::max(rule.killsRequired, 1);
  if (++rule.currentKills < required) return;
  rule.currentKills = rule.resetCounterOnSpawn ? 0 : rule.currentKills - required;
  SpawnAdmiral(rule, map, place);
}

void NpcShipSpawner::SpawnAdmiral(NpcAdmiralSpawnRule& rule, const std::string& map, Vec3 wreck) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  const Object* original = GetWorld().Template(rule.admiral.templateName);
  if (!original)
    return LogWarning("NpcShipSpawner [", map, "] rregulli i admiralit nuk ka template.");
  Object& object = GetWorld().Instantiate(*original, FindPlaceBeside(wreck, map));
  NpcShip& admiral = *object.Get<NpcShip>();
  rule.admiral.SetUp(admiral, map);
  if (IsBlank(admiral.npcName.Get())) admiral.npcName = "Admiral";
  admiral.isAdmiralBoss = true;
  rule.activeAdmiral = admiral;
  Spawn(object);

  const AdmiralSpawnAnnouncementMessage news{admiral.npcName.Get(), map};
  NetServer::Current().ForEachConnection([&](Connection& connection) {
    const auto* player = connection.Player();
    const auto* place = player ? player->Get<MapZoneManager>() : nullptr;
    if (place && place->IsSameOrNeighborMap(map)) connection.Send(news);
  });
  ServerSpikeDiagnostics::RecordSample("AdmiralSpawn", sample,
                                       Concat(map, '/', admiral.npcName.Get()));
}

Vec3 NpcShipSpawner::FindPlaceBeside(Vec3 wreck, const std::string& map) const {
  const BoxCollider* sea = MapZoneManager::GetMapBounds(map);
  if (sea && !sea->Contains(wreck.XY())) return FindPlace(map);
  const Vec3 place =
      EdgeSpawnSafety::GetSafeGridPosition(GetWorld().FindFirst<Grid>(), sea, wreck, searchedCells);
  return GuildIslandSpawner::IsNearGuildIsland(map, place, guildIslandDistance) ? FindPlace(map)
                                                                                : place;
}
