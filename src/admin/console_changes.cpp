/*
 * Carries out the console commands that change a player who is online: purse, experience, quests,
 * hit points, speed and place. A command reads its number first, if it has one, then gets the
 * component it needs through Find, changes it and logs the outcome; a missing player is logged and
 * nothing is changed. words[1] names the player. The functions index the words they require
 * without counting them, so the caller must make sure that they are there. Where hit points are
 * set directly, SetHp does it and adds the stamp.
 */
#include <algorithm>
#include <set>

#include "admin/admin_console.h"
#include "admin/console_commands.h"
#include "combat/player_health.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "persistence/database_manager.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "quests/quest_manager.h"
#include "server/server_respawn_system.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static constexpr int godModeHp = 999999;
// Names compare without regard to case, so the toggle finds an entry however the name is typed.
static const PerWorld<std::set<std::string, IgnoreCaseLess>> gods;

// That part of a player who is online; says so if there is none. While the stored state is on its
// way it would overwrite every change.
template <class Part>
static Part* Find(const std::string& name) {
  const Connection* player = DedicatedServerConsole::FindPlayerConnection(name);
  if (!player || !HasItsStoredState(player->Player()->GetObject())) {
    Log("Player not found: ", name);
    return nullptr;
  }
  auto* part = player->Player()->Get<Part>();
  if (!part) Log(ComponentType::Of<Part>().name, " not found on ", name);
  return part;
}

// Callers skip Find when this comes back empty, so a mistyped number brings one message and not
// two.
static std::optional<int> WholeNumber(const std::string& word, const char* otherwise) {
  const auto number = ParseNumber<int>(word);
  if (!number) Log(otherwise);
  return number;
}

// -INT_MIN does not fit into an int, so it becomes INT_MAX, one less than the true value.
static int Minus(int amount) { return amount == INT_MIN ? INT_MAX : -amount; }
// A negative number brings its own sign: 5 shows as +5, -5 as -5.
static const char* PlusOf(int amount) { return amount >= 0 ? "+" : ""; }

static void Pay(const PlayerCurrency& purse, int gold, int pearls, int exp) {
  World::Current().FindFirst<DatabaseManager>()->AddPlayerRewardAsync(
      purse.Get<ShipIdentity>()->playerId, gold, pearls, exp);
}

static void GiveMoney(const Words& words, bool isGold) {
  const auto amount = WholeNumber(words[2], "Invalid amount.");
  auto* purse = amount ? Find<PlayerCurrency>(words[1]) : nullptr;
  if (!purse) return;
  // Giving goes through the database by player id, taking straight through the purse, whose Remove
  // methods get a positive amount: -50 becomes RemoveGold(50).
  if (*amount >= 0)
    Pay(*purse, isGold ? *amount : 0, isGold ? 0 : *amount, 0);
  else if (isGold)
    purse->RemoveGold(Minus(*amount));
  else
    purse->RemovePearls(Minus(*amount));
  MarkDirty(purse->GetObject());
  Log(isGold ? "GOLD: " : "PEARLS: ", words[1], ' ', PlusOf(*amount), *amount,
      " -> Total: ", isGold ? purse->gold : purse->pearls);
}
void GiveGold(const Words& words) { GiveMoney(words, true); }
void GivePearls(const Words& words) { GiveMoney(words, false); }

void GiveExp(const Words& words) {
  const auto amount = WholeNumber(words[2], "Invalid amount.");
  auto* purse = amount ? Find<PlayerCurrency>(words[1]) : nullptr;
  if (!purse) return;
  Pay(*purse, 0, 0, *amount);
  Log("EXP: ", words[1], " +", *amount, " -> Total: ", purse->exp);
}

void GiveElitePoints(const Words& words) {
  const auto amount = WholeNumber(words[2], "Invalid amount.");
  auto* elite = amount ? Find<PlayerElite>(words[1]) : nullptr;
  if (!elite) return;
  if (*amount >= 0)
    elite->AddElitePoints(*amount);
  else
    elite->RemoveElitePoints(Minus(*amount));
  MarkDirty(elite->GetObject());
  Log("ELITE POINTS: ", words[1], ' ', PlusOf(*amount), *amount, " -> Total: ", elite->elitePoints);
}

// The last word is the amount; between it and the quest stands the objective, of any length.
void AddQuestProgress(const Words& words) {
  const auto amount = WholeNumber(words.back(), "Invalid amount.");
  auto* quests = amount ? Find<QuestManager>(words[1]) : nullptr;
  if (!quests) return;
  std::string objective, result;
  // Stops before the last word, the amount. With seven words, of which words[3] to words[6] are
  // sink, red, ships and 5, i runs from 3 to 5 and gives "sink red ships".
  for (size_t i = 3; i + 1 < words.size(); ++i) objective += (i > 3 ? " " : "") + words[i];
  const bool worked = quests->AdminAddQuestProgress(words[2], objective, *amount, result);
  const std::string what = Concat(words[1], ' ', words[2], ' ', objective, ' ', PlusOf(*amount),
                                  *amount, " -> ", result);
  if (worked)
    Log("QUEST ADD: ", what);
  else
    LogWarning("QUEST ADD FAILED: ", what);
}

void SetLevel(const Words& words) {
  const auto level = WholeNumber(words[2], "Invalid level.");
  auto* quests = level ? Find<QuestManager>(words[1]) : nullptr;
  if (!quests) return;
  const int before = quests->playerLevel;
  quests->playerLevel = std::clamp(*level, 1, QuestManager::MaxPlayerLevel);
  MarkDirty(quests->GetObject());
  Log("LEVEL: ", words[1], ' ', before, " -> ", quests->playerLevel);
}

// Not by playing: whoever looks for cheaters is told.
static void SetHp(PlayerHealth& health, int hp) {
  health.hp = hp;
  health.lastLegitimateHealTime = health.GetWorld().time;
  MarkDirty(health.GetObject());
}

void SetPlayerHp(const Words& words) {
  const auto hp = WholeNumber(words[2], "Invalid HP value.");
  auto* health = hp ? Find<PlayerHealth>(words[1]) : nullptr;
  if (!health) return;
  // 900 asked for a ship with at most 500 gives 500, and a negative number gives 0.
  SetHp(*health, std::clamp(*hp, 0, +health->maxHp));
  Log("SET HP: ", words[1], " -> ", health->hp, '/', health->maxHp);
}

void SetPlayerMaxHp(const Words& words) {
  const auto maxHp = WholeNumber(words[2], "Invalid maxHP value.");
  auto* health = maxHp ? Find<PlayerHealth>(words[1]) : nullptr;
  if (!health) return;
  health->maxHp = std::max(*maxHp, 1);
  // Only a maximum below the present hit points touches them: 800 of 1000 becomes 500 of 500, but
  // with a new maximum of 2000 it stays 800.
  if (health->hp > health->maxHp) SetHp(*health, health->maxHp);
  Log("SET MAX HP: ", words[1], " -> ", health->hp, '/', health->maxHp);
}

void HealPlayer(const Words& words) {
  auto* health = Find<PlayerHealth>(words[1]);
  if (!health) return;
  health->Heal(health->maxHp);
  // Whatever Heal arrived at is written once more, for the sake of the stamp and MarkDirty.
  SetHp(*health, health->hp);
  Log("HEALED: ", words[1], " -> ", health->hp, '/', health->maxHp);
}

void KillPlayer(const Words& words) {
  auto* health = Find<PlayerHealth>(words[1]);
  if (!health) return;
  // Damage of exactly what is left, so the ship goes down by way of TakeDamage and not by a bare
  // write of hp.
  health->TakeDamage(health->hp);
  Log("KILLED: ", words[1]);
}

void RespawnPlayer(const Words& words) {
  auto* health = Find<PlayerHealth>(words[1]);
  if (!health) return;
  if (!health->isDead) return Log(words[1], " is not dead.");
  auto* respawn = World::Current().FindFirst<ServerRespawnSystem>();
  respawn->ReturnToSea(*health->Owner(), health->maxHp);
  Log("RESPAWNED: ", words[1], " HP=", health->hp, '/', health->maxHp);
}

void ToggleGodMode(const Words& words) {
  auto* health = Find<PlayerHealth>(words[1]);
  if (!health) return;
  // erase tells how many entries it removed: 1 means that the mode was on and is now ended, 0 that
  // it has to be switched on.
  if (gods->erase(words[1])) {
    // Has to come first: until then the maximum is the one of god mode, and the next line fills up
    // to it.
    health->RefreshMaxHpFromElite();
    SetHp(*health, health->maxHp);
    return Log("GOD MODE OFF: ", words[1], " (HP restored to ", health->hp, '/', health->maxHp,
               ')');
  }
  gods->insert(words[1]);
  // The set is known only here; for the rest of the game the mode is just a very large store of
  // hit points.
  health->maxHp = godModeHp;
  SetHp(*health, godModeHp);
  Log("GOD MODE ON: ", words[1], " (HP set to ", godModeHp, ')');
}

void SetPlayerSpeed(const Words& words) {
  const auto multiplier = ParseNumber<float>(words[2]);
  if (!multiplier) return Log("Invalid speed multiplier.");
  auto* ship = Find<ShipRouteMove>(words[1]);
  if (!ship) return;
  // Zero and negative numbers become 0.1, so this command can slow a ship but not halt or reverse
  // it.
  ship->speedMultiplier = std::clamp(*multiplier, 0.1f, 10.f);
  Log("SPEED: ", words[1], " -> x", FormatFixed(ship->speedMultiplier, 2));
}

void TeleportPlayer(const Words& words) {
  const std::string& map = words[2];
  // A place needs both numbers: with x alone both are 0, while one that cannot be read becomes 0
  // by itself.
  const bool hasPlace = words.size() >= 5;
  const float x = hasPlace ? ParseNumber<float>(words[3]).value_or(0) : 0;
  const float y = hasPlace ? ParseNumber<float>(words[4]).value_or(0) : 0;
  if (!MapZoneManager::GetMapBounds(map)) return Log("Unknown map: ", map);
  auto* ship = Find<MapZoneManager>(words[1]);
  if (!ship) return;
  ship->ServerTeleportToMap(map, x, y);
  Log("TELEPORTED: ", words[1], " -> ", map, " (", FormatAtMost(x, 3), ',', FormatAtMost(y, 3),
      ')');
}

void TeleportPlayerTo(const Words& words) {
  auto* ship = Find<MapZoneManager>(words[1]);
  if (!ship) return;
  const Connection* target = DedicatedServerConsole::FindPlayerConnection(words[2]);
  if (!target) return Log("Target player not found: ", words[2]);
  if (target->Player()->Get<PlayerHealth>()->isDead) return Log(words[2], " is sunk.");
  // Map and place are copied before the move, so the log tells where the target was even if both
  // names mean one player.
  const std::string map = target->Player()->Get<MapZoneManager>()->currentMapId;
  const Vec3 place = target->Player()->GetObject().Position();
  ship->ServerTeleportToMap(map, place.x, place.y);
  Log("TELEPORTED: ", words[1], " -> ", words[2], " (map:", map, " pos:", FormatFixed(place.x, 1),
      ',', FormatFixed(place.y, 1), ')');
}
