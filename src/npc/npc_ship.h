#pragma once
#include "net/net_component.h"

// A ship that the computer sails.
class NpcShip : public NetComponent {
 public:
  virtual void ServerTickNpc(float /*seconds*/) {}
};
