#pragma once
#include <cstdint>
#include <string_view>

// The ranks that battle points lead to, from 1 on; 0 is none.
class BattlePointsRanks {
 public:
  static constexpr int Count = 61;

  static int GetRankIndex(int64_t battlePoints);
  static std::string_view GetName(int rankIndex);  // empty if there is no such rank
  static int64_t GetThreshold(int rankIndex);      // the fewest points that reach it
  static int GetMedalSpriteId(int rankIndex);      // 101 to 161, or 0
  static int RollKillReward(int victimLevel);
};
