/*
 * Adds up damage per player and splits a reward in proportion to it. Payment goes through the
 * database, so it needs no connection; one is looked up just to tell the player.
 */
#include "npc/loot.h"

#include <algorithm>

#include "engine/numbers.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "world/player_connection_index.h"

void DamageShares::Add(int playerId, int damage) {
  if (playerId <= 0) return;
  const auto known = std::ranges::find(shares, playerId, &Share::playerId);
  if (known == shares.end())
    shares.push_back({playerId, damage});
  else
    known->damage += damage;
}

bool DamageShares::Has(int playerId) const {
  return std::ranges::count(shares, playerId, &Share::playerId) > 0;
}

void DamageShares::PayOut(const Loot& whole, const Tell& tell) const {
  auto* database = World::Current().FindFirst<DatabaseManager>();
  int sum = 0;
  for (const Share& share : shares) sum += share.damage;
  for (const auto& [playerId, damage] : shares) {
    // With damage of 300 and 200, gold of 100 splits into 60 and 40. The floor of 1 for the sum
    // avoids dividing by zero when all damage was 0.
    const float share = float(damage) / float(std::max(sum, 1));
    const auto partOf = [&](int amount) { return RoundHalfEven(share * float(amount)); };
    // Gold and exp are raised to 1 after rounding, so the parts can add up to more than the whole;
    // pearls may be 0.
    const Loot part{std::max(partOf(whole.gold), 1), partOf(whole.pearls),
                    std::max(partOf(whole.exp), 1)};
    if (database) database->AddPlayerRewardAsync(playerId, part.gold, part.pearls, part.exp);
    if (auto* player = PlayerConnectionIndex::GetOnlineConnectionByPlayerId(playerId))
      tell(*player, part);
  }
}
