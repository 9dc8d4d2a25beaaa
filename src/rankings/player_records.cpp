/*
 * Each public function names the field of PlayerRecords that its deed belongs to, and one helper
 * checks the numbers and hands them to the DatabaseManager. A new kind of deed needs only a field
 * and such a function.
 */
#include "rankings/player_records.h"

#include "engine/world.h"
#include "persistence/database_manager.h"

static void Count(int playerId, int64_t PlayerRecords::*record, int amount) {
  if (playerId <= 0 || amount <= 0) return;
  // In a world without a DatabaseManager the deed is dropped silently.
  if (auto* database = World::Current().FindFirst<DatabaseManager>())
    database->Count(playerId, record, amount);
}

void IncrementPvpDamageAsync(int playerId, int damageAmount) {
  Count(playerId, &PlayerRecords::pvpDamage, damageAmount);
}
void IncrementPirateDamageAsync(int playerId, int damageAmount) {
  Count(playerId, &PlayerRecords::pirateDamage, damageAmount);
}
void IncrementNpcKillsAsync(int playerId, int count) {
  Count(playerId, &PlayerRecords::npcKills, count);
}
void IncrementPlayerKillsAsync(int playerId, int count) {
  Count(playerId, &PlayerRecords::playerKills, count);
}
void IncrementMonsterKillsAsync(int playerId, int count) {
  Count(playerId, &PlayerRecords::monsterKills, count);
}
void IncrementBoardingCountAsync(int playerId, int count) {
  Count(playerId, &PlayerRecords::boardings, count);
}
