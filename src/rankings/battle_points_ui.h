#pragma once
#include <cstdint>

#include "engine/component.h"

// The bar that shows the player's battle points and the way to the next rank.
class BattlePointsUI : public Component {
 public:
  // As the server last told.
  static int64_t LatestBp() { return 0; }
  static int LatestRank() { return 1; }
};
