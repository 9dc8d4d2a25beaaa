#pragma once
#include <string>

#include "net/net_component.h"

// A ship that the server sails.
class NpcShip : public NetComponent {
 public:
  std::string mapId;
  int hp = 1;
  bool isDead = false, isAdmiralBoss = false;
};
