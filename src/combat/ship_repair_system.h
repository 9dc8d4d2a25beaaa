#pragma once
#include <cmath>

#include "net/synced.h"

// A ship mends itself on its player's order.
class ShipRepairSystem : public NetComponent {
 public:
  Synced<bool> isRepairing{this};
  double lastRepairHealTime = -INFINITY;  // on the server's clock

  void SuppressEffectsAfterTeleport() {}
  void CancelRepairFromServer() {}
};
