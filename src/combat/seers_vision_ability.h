#pragma once
#include "net/net_component.h"

// Lets its owner see the ranges of the own ship's weapons and the exact hit points of ships there.
class SeersVisionAbility : public NetComponent {
 public:
  // Whether the own ship's vision is on and reaches this place.
  static bool ShouldShowHpAt(const Vec3&) { return false; }

  void OnLocalPlayerStart() override;
};
