#pragma once
#include "engine/component.h"

class SpriteRenderer;

// The pulsing sign beside the own ship while it mends itself. A click on it ends that.
class ShipRepairIndicator : public Component {
 public:
  void OnStart() override;
  void OnLateUpdate() override;

 private:
  Ref<SpriteRenderer> sign;
};
