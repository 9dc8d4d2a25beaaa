#pragma once
#include "engine/component.h"

// Lets a computer ship cruise around when it has nothing else to do.
class NpcAutoWander_UseShipRouteMove : public Component {
 public:
  void ServerTickWander() {}
};
