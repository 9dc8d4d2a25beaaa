#pragma once
#include "net/net_component.h"

// A ship mends itself on its player's order.
class ShipRepairSystem : public NetComponent {
 public:
  bool isRepairing = false;
  void SuppressEffectsAfterTeleport() {}
  void CancelRepairFromServer() {}
};
