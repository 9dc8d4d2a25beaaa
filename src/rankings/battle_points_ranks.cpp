/*
 * Turns a total of battle points into a rank, and a rank into its name, threshold and medal, all
 * from one table in rising order. Ranks count from 1 while the table counts from 0, so lookups
 * subtract one. It also rolls the points that a kill is worth.
 */
#include "rankings/battle_points_ranks.h"

#include <algorithm>

#include "engine/random.h"

struct BattlePointsRank {
  int64_t threshold;
  std::string_view name;
};

static constexpr BattlePointsRank ranks[] = {
    {1, "Nameless Soul"},          {100, "Lost Drifter"},          {300, "Salt Beggar"},
    {700, "Rope Puller"},          {1'200, "Cannon Loader"},       {2'000, "Deck Sweeper"},
    {3'200, "Bilge Crawler"},      {4'800, "Wave Survivor"},       {7'000, "Blade Rookie"},
    {10'000, "Boarding Hand"},     {14'000, "Small Raider"},       {19'000, "Sea Striker"},
    {25'000, "Tide Hunter"},       {32'000, "Iron Gunner"},        {40'000, "Flame Bringer"},
    {49'000, "Deck Enforcer"},     {59'000, "Free Pirate"},        {70'000, "Black Sail"},
    {82'000, "Storm Raider"},      {95'000, "Blood Corsair"},      {109'000, "Ship Overseer"},
    {124'000, "Battle Mate"},      {140'000, "Iron Boatswain"},    {157'000, "Chain Breaker"},
    {175'000, "True Helmsman"},    {194'000, "Sea Tactician"},     {214'000, "War Ensign"},
    {235'000, "Steel Lieutenant"}, {257'000, "War Officer"},       {280'000, "First Blade"},
    {304'000, "Sea Captain"},      {329'000, "War Captain"},       {355'000, "Iron Captain"},
    {382'000, "Fleet Commander"},  {410'000, "Dread Captain"},     {439'000, "Sea Commodore"},
    {469'000, "War Commodore"},    {500'000, "Rear Admiral"},      {532'000, "Vice Admiral"},
    {565'000, "Grand Admiral"},    {599'000, "Ocean Warden"},      {634'000, "Storm Lord"},
    {670'000, "Tide Master"},      {707'000, "Sea Overlord"},      {745'000, "Depth Conqueror"},
    {784'000, "Abyss Walker"},     {824'000, "Leviathan Slayer"},  {865'000, "Ocean Tyrant"},
    {907'000, "Storm Tyrant"},     {950'000, "Sea Reaper"},        {994'000, "Doom Navigator"},
    {1'039'000, "Kraken Herald"},  {1'085'000, "Abyss Commander"}, {1'132'000, "Tidebreaker"},
    {1'180'000, "Stormbreaker"},   {1'229'000, "World Raider"},    {1'279'000, "Ocean Dominator"},
    {1'330'000, "Sea Warlord"},    {1'382'000, "Eternal Corsair"}, {1'435'000, "Mythic Captain"},
    {1'489'000, "Sea Legend"},
};
// The functions below limit their index by Count, so a row added to the table needs Count raised
// with it.
static_assert(std::size(ranks) == BattlePointsRanks::Count);

// The place of the first threshold above the points equals the number of thresholds reached, which
// is the rank. So 0 points give 0, 99 give 1, 100 give 2, and 1,489,000 or more give 61. The
// search needs the thresholds to stay sorted.
int BattlePointsRanks::GetRankIndex(int64_t battlePoints) {
  return int(std::ranges::upper_bound(ranks, battlePoints, {}, &BattlePointsRank::threshold) -
             ranks);
}

std::string_view BattlePointsRanks::GetName(int rankIndex) {
  return rankIndex >= 1 && rankIndex <= Count ? ranks[rankIndex - 1].name : "";
}

// Past the last rank this keeps giving the last threshold, whereas GetName gives an empty name
// there.
int64_t BattlePointsRanks::GetThreshold(int rankIndex) {
  return rankIndex < 1 ? 0 : ranks[std::min(rankIndex, Count) - 1].threshold;
}

int BattlePointsRanks::GetMedalSpriteId(int rankIndex) {
  return rankIndex < 1 ? 0 : 100 + std::min(rankIndex, Count);
}

int BattlePointsRanks::RollKillReward(int victimLevel) {
  constexpr int MaxPlayerLevel = 8;
  // Level 1 would give -1 and is raised to 1, so it pays 1 to 3 points. Level 2 pays 2 to 4, level
  // 3 pays 5 to 7, and level 8, with its wider span, 20 to 23. Levels outside 1 to 8 count as the
  // nearest of these.
  const int level = std::clamp(victimLevel, 1, MaxPlayerLevel), least = std::max(1, 3 * level - 4);
  return ThreadRandom().IntIncluding(least, least + (level == MaxPlayerLevel ? 3 : 2));
}
