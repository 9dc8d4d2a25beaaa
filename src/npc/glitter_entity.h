#pragma once
#include <string>

#include "net/synced.h"

class BoxCollider;

// Flotsam that players collect. Who creates one sets its values before it is spawned.
class GlitterEntity : public NetComponent {
 public:
  Synced<std::string> mapId{this, "1-1"};
  Synced<bool> isActive{this, true};  // it can be collected

  // On the server: within which a ship collects it, and a stopped one; what one of its five rewards
  // is worth.
  float pickupRadius = 3, stopPickupRadius = 0.55f;
  float respawnTime = 5;  // seconds
  Ref<BoxCollider> spawnZoneBounds;
  int pearlsMin = 49, pearlsMax = 55, expMin = 100, expMax = 200, goldMin = 800, goldMax = 1000;
  int speedStoneMin = 1, speedStoneMax = 3, steelHarpoonMin = 1, steelHarpoonMax = 2;

  void CmdRequestPickup() {}
  void ServerTickGlitter(float /*seconds*/) {}
};
