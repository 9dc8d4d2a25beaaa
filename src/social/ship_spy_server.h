#pragma once
#include "engine/component.h"

// Sells players the place of somebody else's ship, also of one that its player has just left.
class ShipSpyServer : public Component {
 public:
  void OnStart() override;
};
