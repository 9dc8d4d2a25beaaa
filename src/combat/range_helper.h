#pragma once
#include "engine/vector.h"

// The one test of whether something is in range: within an ellipse, less far up and down than
// sideways.
class RangeHelper {
 public:
  static constexpr float ELLIPSE_Y_RATIO = 0.7f;

  // Its edge counts as inside. A range of 0 contains nothing.
  static bool IsInEllipseRange(Vec3 center, Vec3 target, float range, float tolerance = 1) {
    const float x = (target.x - center.x) / (range * tolerance);
    const float y = (target.y - center.y) / (range * ELLIPSE_Y_RATIO * tolerance);
    return x * x + y * y <= 1;
  }
};
