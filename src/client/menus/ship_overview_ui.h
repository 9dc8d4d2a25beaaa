#pragma once
#include "net/net_component.h"

// What the ship's button in the menu bar switches for a ship without a ship menu. Nothing shows it.
class ShipOverviewUI final : public NetComponent {
 public:
  bool showWindow = false;

  void ToggleOverview() { showWindow = !showWindow; }
};
