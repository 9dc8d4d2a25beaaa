#pragma once
#include "engine/vector.h"

// The game's one test of range. Seen from above at a slant, a circle on the sea is an ellipse.
class RangeHelper {
 public:
  static constexpr float ELLIPSE_Y_RATIO = 0.7f;

  // The edge counts as inside. A range of 0 reaches nothing.
  static bool IsInEllipseRange(const Vec3& center, const Vec3& target, float range,
                               float tolerance = 1) {
    const float dx = target.x - center.x, dy = target.y - center.y;
    const float rx = range * tolerance, ry = range * ELLIPSE_Y_RATIO * tolerance;
    return dx * dx / (rx * rx) + dy * dy / (ry * ry) <= 1;
  }
};
