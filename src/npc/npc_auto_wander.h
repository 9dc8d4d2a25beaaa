#pragma once
#include "engine/component.h"

class BoxCollider;

// Lets a computer ship cruise around when it has nothing else to do.
class NpcAutoWander_UseShipRouteMove : public Component {
 public:
  Ref<BoxCollider> seaBounds;  // where it may go

  void DelayAfterRespawn() {}
  void DelayAfterAggroLost() {}
  void ServerTickWander() {}
};
