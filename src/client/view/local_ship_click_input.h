#pragma once
#include "engine/component.h"

// Sends the own ship where the player clicks.
class LocalShipClickInput : public Component {
 public:
  void ResetLocalSendStateAfterResync() {}
};
