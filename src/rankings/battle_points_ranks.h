#pragma once
#include <cstdint>
#include <string_view>

// The ranks that battle points lead to, from 1 on; 0 is none.
class BattlePointsRanks {
 public:
  static constexpr int Count = 61;

  static int GetRankIndex(int64_t /*battlePoints*/) { return 0; }
  static std::string_view GetName(int /*rankIndex*/) { return {}; }
  static int64_t GetThreshold(int /*rankIndex*/) { return 0; }
  static int GetMedalSpriteId(int /*rankIndex*/) { return 0; }  // 101 to 161
  static int RollKillReward(int /*victimLevel*/) { return 0; }
};
