#pragma once
#include "engine/component.h"

// Moves the main camera with the own ship or the player's keys.
class CameraWASD_ReturnToShip : public Component {
 public:
  void OnRespawnSnap() {}
};
