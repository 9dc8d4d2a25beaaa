#pragma once
#include <cmath>

#include "net/synced.h"

// A player's ship can be hurt and sunk.
class PlayerHealth : public NetComponent {
 public:
  Synced<int> hp{this, 100};
  Synced<int> maxHp{this, 100};
  Synced<bool> isDead{this};
  double lastDamagedTime = -INFINITY;  // on the server's clock
};
