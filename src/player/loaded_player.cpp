/*
 * Carries a loaded player over to the components of its ship, step by step. ApplyLoadedPlayerData
 * runs all the steps at once, but each can also be called alone. Later steps read what earlier
 * ones set: the map step asks whether the ship is sunk, and filling up the hit points needs the
 * maximum of the equipped ship.
 */
#include "player/loaded_player.h"

#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/pirate_capture_system.h"
#include "combat/player_health.h"
#include "combat/seers_vision_ability.h"
#include "engine/object.h"
#include "persistence/player_load.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "quests/quest_manager.h"
#include "world/map_zone_manager.h"
#include "world/sail_control.h"
#include "world/ship_identity.h"

void ApplyLoadedPlayerBadges(Object& ship, const PlayerLoadResult& stored) {
  auto* identity = ship.Get<ShipIdentity>();
  if (!identity) return;
  identity->SetBpMedalVisible(stored.bpMedalVisible);
  // The two badges are never shown together: if both are stored as visible, the medal wins.
  identity->SetEarlyPirateBadgeVisible(stored.earlyPirateBadgeVisible && !stored.bpMedalVisible);
}

void ApplyLoadedPlayerCoreStats(Object& ship, const PlayerLoadResult& stored) {
  if (auto* purse = ship.Get<PlayerCurrency>()) purse->Apply(stored);
  if (auto* health = ship.Get<PlayerHealth>()) health->Apply(stored);
}

void ApplyLoadedPlayerMap(Object& ship, const PlayerLoadResult& stored) {
  auto* map = ship.Get<MapZoneManager>();
  if (!map) return;
  const auto* health = ship.Get<PlayerHealth>();
  // Needs the health from the core stats step. A sunk ship goes to Revor and its stored position
  // is not used.
  if (health && health->isDead)
    map->ServerTeleportToRevor();
  else
    map->ServerSetMap(stored.mapId, stored.posX, stored.posY);
}

void ApplyLoadedPlayerElite(Object& ship, const PlayerLoadResult& stored) {
  auto* elite = ship.Get<PlayerElite>();
  if (!elite) return;
  // Must come before the hit points below, because it works out maxHp anew from the equipped ship.
  elite->Apply(stored);
  // A new player's hit points, and those that once were the most: they mean a whole ship.
  auto* health = ship.Get<PlayerHealth>();
  // With 15000 stored and a ship that has a maximum of 40000, the player starts with 40000. Other
  // values stay as the core stats step left them.
  if (health && (stored.hp == 15000 || stored.hp == 75000)) health->hp = health->maxHp;
}

void ApplyLoadedPlayerInventory(Object& ship, const PlayerLoadResult& stored) {
  // Comes after the elite step, as the equipped ship decides how many cannons may be active.
  if (auto* inventory = ship.Get<PlayerInventory>()) inventory->Apply(stored);
}

void ApplyLoadedPlayerCombatAndQuest(Object& ship, const PlayerLoadResult& stored) {
  // An empty choice is skipped, so it doesn't overwrite what the component already has. The
  // harpoons below are treated alike.
  if (auto* cannons = ship.Get<NpcClickAttack>(); cannons && !stored.selectedAmmo.empty())
    cannons->savedAmmoId = stored.selectedAmmo;
  if (auto* harpoons = ship.Get<HarpoonAttackSystem>(); harpoons && !stored.selectedHarpoon.empty())
    harpoons->savedHarpoonId = stored.selectedHarpoon;
  if (auto* pirates = ship.Get<PirateCaptureSystem>()) pirates->ProtectAsBefore(stored.playerId);
  if (auto* quests = ship.Get<QuestManager>()) quests->Apply(stored);
  if (auto* vision = ship.Get<SeersVisionAbility>()) vision->Apply(stored);
}

void ApplyLoadedPlayerFinalVisuals(Object& ship, const PlayerLoadResult&) {
  if (auto* sails = ship.Get<SailControl>()) sails->CheckHealthAndUpdateSails(true);
}

void ApplyLoadedPlayerData(Object& ship, const PlayerLoadResult& stored) {
  // The steps share one signature, even where one ignores the stored player, so they fit in one
  // list. Its order is the order of the calls.
  for (auto* apply : {ApplyLoadedPlayerBadges, ApplyLoadedPlayerCoreStats, ApplyLoadedPlayerMap,
                      ApplyLoadedPlayerElite, ApplyLoadedPlayerInventory,
                      ApplyLoadedPlayerCombatAndQuest, ApplyLoadedPlayerFinalVisuals})
    apply(ship, stored);
}
