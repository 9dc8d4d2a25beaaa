#pragma once
#include "combat/ship_sign.h"

// The pulsing sign beside the own ship while it mends itself. A click on it ends that.
class ShipRepairIndicator : public ShipSign {
 public:
  ShipRepairIndicator() : ShipSign("RepairIndicator", "ShipIcons/repairanija", {0.95f, 0.1f}) {}

  bool IsAt(Vec2 place) const;

  void OnLateUpdate() override;
};
