#pragma once
#include "engine/component.h"

// The panel of a player whose ship was sunk.
class PlayerDeathUIManager : public Component {
 public:
  static bool IsDead() { return false; }  // until the ship is back
};
