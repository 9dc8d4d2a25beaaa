#pragma once
#include "engine/vector.h"

// The damage of a volley, which its first shot shows where it hits, with the signs of what raised
// and softened it. Nothing without damage.
struct HitNumber {
  int damage = 0;
  bool isCrit = false, hasGunpowder = false, hasArmor = false;
  Color color;

  void Show(Vec3 place) const;
  static void ShowGunpowder(Vec3 place);  // beside the last number
};
