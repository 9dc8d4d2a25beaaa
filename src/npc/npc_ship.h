#pragma once
#include "net/net_component.h"

// A ship that the computer sails.
class NpcShip : public NetComponent {
 public:
  void ServerTickNpc(float /*seconds*/) {}
};
