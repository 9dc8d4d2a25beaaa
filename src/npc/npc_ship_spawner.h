#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"

class NpcShip;

// Fills maps with computer ships, and sends an admiral when enough of them were sunk.
class NpcShipSpawner : public Component {
 public:
  static void NotifyNpcKilled(const std::string& /*mapId*/, const std::string& /*npcName*/,
                              Vec3 /*deathPosition*/, NpcShip& /*dead*/) {}
};
