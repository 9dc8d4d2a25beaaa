#pragma once
#include <string>

#include "net/net_component.h"

// A ship that the computer sails.
class NpcShip : public NetComponent {
 public:
  std::string mapId;
  int hp = 1;
  bool isDead = false, isAdmiralBoss = false;

  virtual void ServerTickNpc(float /*seconds*/) {}
};
