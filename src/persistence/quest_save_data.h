#pragma once
#include <cstdint>
#include <string>

// How far a player has come in one quest, as it is stored.
struct QuestSaveData {
  std::string questId;
  int32_t state = 0, kills = 0, kills2 = 0, collects = 0, damage = 0;
  int64_t dailyNextResetUtc = 0;  // Unix seconds

  bool operator==(const QuestSaveData&) const = default;
};
