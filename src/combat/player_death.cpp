/*
 * Takes a player's ship from sinking to respawn. ServerDie stops the ship, records the place and
 * the message, credits the killer and starts a timer that moves the wreck to the death zone.
 * ServerRespawn ends that state and forgets the message. The messages are kept by player id in a
 * map of the world, apart from the ship object.
 */
#include <algorithm>
#include <unordered_map>

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/world.h"
#include "net/record.h"
#include "protocol/notice_messages.h"
#include "protocol/presence_messages.h"
#include "quests/quest_manager.h"
#include "rankings/battle_points_system.h"
#include "rankings/player_records.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static constexpr double sinkingTime = 1.1;

// By player, until the respawn: they outlast a logout.
static const PerWorld<std::unordered_map<int, PlayerDeathMessage>> deathMessages;

PlayerDeathMessage PlayerHealth::GetRememberedDeathMessage(int playerId) {
  const auto found = deathMessages->find(playerId);
  return found == deathMessages->end() ? PlayerDeathMessage{} : found->second;
}

void PlayerHealth::ServerDie(const Attacker& attacker) {
  isDead = true;
  OnHpChanged(true);
  auto* ship = Get<ShipRouteMove>();
  if (ship) ship->ForceStopAllMovement();
  if (auto* attack = Get<NpcClickAttack>()) attack->ClearAllTargets();
  if (auto* repair = Get<ShipRepairSystem>()) repair->CancelRepairFromServer();

  const auto* map = Get<MapZoneManager>();
  deathMapId = map ? map->currentMapId.Get() : "1-1";
  // Recorded now, because GoToDeathZone will move the ship away from here.
  const Vec3 place = GetObject().Position();
  deathPosX = place.x;
  deathPosY = place.y;

  // An unknown share of -1 becomes false and 0, so the flag has to be read before the number.
  const PlayerDeathMessage message{attacker.name, attacker.hpPercent >= 0,
                                   std::clamp(attacker.hpPercent, 0, 100)};
  if (ship && ship->playerId > 0) (*deathMessages)[ship->playerId] = message;
  if (Owner()) Owner()->Send(message);
  // Needs a killer who still has a ship; one who has left gets no credit.
  if (attacker.player && attacker.player->Player()) CreditKiller(*attacker.player);
  sinking = After(sinkingTime, [this] { GoToDeathZone(); });
}

void PlayerHealth::GoToDeathZone() {
  auto* map = Get<MapZoneManager>();
  if (!map) return;
  const Vec2 place = MapZoneManager::RandomPlaceOn(map->deathZoneId);
  map->ServerTeleportToMap(map->deathZoneId, place.x, place.y);
}

// At once, since the victim may leave at any moment. The killer reads of it when the ship has sunk.
void PlayerHealth::CreditKiller(Connection& killer) {
  // Holds the killer by reference and the victim's name by value. The killer is checked when the
  // points arrive, and his owner again after the delay.
  const auto tell = [killer = Ref(*killer.Player()),
                     victim = GetPlayerDisplayName(*Identity())](int battlePoints) {
    if (!killer) return;
    killer->After(sinkingTime, [=] {
      if (killer->Owner()) killer->Owner()->Send(PvpKillMessage{victim, battlePoints});
    });
  };
  const auto* quests = Get<QuestManager>();
  const auto* victimShip = Get<ShipIdentity>();
  const auto* killerShip = killer.Player()->Get<ShipIdentity>();
  const int victimId = victimShip ? victimShip->playerId : 0;
  const int killerId = killerShip ? killerShip->playerId : 0;
  IncrementPlayerKillsAsync(killerId, 1);
  auto* points = BattlePointsSystem::Instance();
  // Without both ids or the points system the killer still gets his message, with 0 points.
  if (!points || victimId <= 0 || killerId <= 0) return tell(0);
  points->TryAwardKillBattlePoints(killerId, victimId, quests ? +quests->playerLevel : 1, tell);
}

void PlayerHealth::ServerRespawn(int newHp) {
  if (!ServerOnly()) return;
  if (const auto* ship = Get<ShipIdentity>()) deathMessages->erase(ship->playerId);
  // Otherwise a respawn within 1.1 seconds would still be followed by the move to the death zone.
  sinking.Stop();
  isDead = false;
  hp = std::min(newHp, +maxHp);
  lastRespawnTime = GetWorld().time;
  OnHpChanged(true);
  deathMapId.clear();
}
