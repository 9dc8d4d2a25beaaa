#pragma once
#include "net/net_component.h"

// How a computer ship sails.
class NpcRouteMove : public NetComponent {
 public:
  void ServerTickMovement(float /*seconds*/) {}
  void MarkHardResyncPending() {}
};
