#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/vector.h"

// The event map, which players enter with a ticket.

struct TropicalLeaveRequestMessage {};
struct TropicalCancelMessage {};
struct TropicalCountdownMessage {
  uint8_t kind = 0;  // 1 enter, 2 leave, 0 it is over
  int seconds = 0;
};
struct TropicalStateMessage {
  int killCount = 0, killTarget = 0;
  bool insideMap = false, bossActive = false;
};
struct TropicalBossEventMessage {
  uint8_t kind = 0;  // 1 it has appeared, 2 it was defeated
  Vec3 pos;
  std::optional<std::string> bossName;
};
