/*
 * Checks a reach around (1, 2) of range times tolerance sideways and 0.7 of that in height, edge
 * included; z doesn't count, and a range or tolerance of zero reaches nothing.
 */
#include "world/range_helper.h"

#include <gtest/gtest.h>

TEST(RangeHelper, ReachesAnEllipseWithItsEdge) {
  const struct {
    Vec3 target;
    float range, tolerance;
    bool inside;
  } cases[] = {
      {{11, 2, 50}, 10, 1, true}, {{11.01f, 2}, 10, 1, false}, {{1, 8.99f}, 10, 1, true},
      {{1, 9.01f}, 10, 1, false}, {{12, 2}, 10, 1.1f, true},   {{8.2f, 7.2f}, 10, 1, false},
      {{1, 2}, 0, 1, false},      {{1, 2}, 10, 0, false},
  };
  for (auto& [target, range, tolerance, inside] : cases)
    EXPECT_EQ(RangeHelper::IsInEllipseRange({1, 2}, target, range, tolerance), inside)
        << target.x << ' ' << target.y << ' ' << range;
}
