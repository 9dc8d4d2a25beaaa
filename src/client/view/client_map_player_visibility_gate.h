#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// Hides another player's ship while it is on another map than the own one. The ship lives on and
// keeps receiving its state; it only has no size.
class ClientMapPlayerVisibilityGate : public Component {
 public:
  void SetHiddenByMap(bool hidden);

  static constexpr int lateNumber = 1000;  // whoever scales the ship has done so
  void OnLateUpdate() override;

 private:
  bool isHidden = false;
  Vec3 visibleScale;
};
