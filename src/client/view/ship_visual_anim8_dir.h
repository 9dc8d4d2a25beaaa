#pragma once
#include "engine/component.h"

// Shows a player's ship from the side to which it heads.
class ShipVisualAnim8Dir_FromDelta : public Component {
 public:
  void ResetTrackedPosition() {}  // the ship did not sail to where it is now
};
