/*
 * Answers containment, distance and contact questions about points, segments, circles and
 * polygons. The circle tests on lines and polygons rest on the distance functions, which reduce a
 * row of points to its single segments. Distances stay squared throughout, so they are compared
 * with a squared radius and no root is taken.
 */
#include "engine/geometry.h"

#include <algorithm>
#include <limits>

constexpr float Tolerance = 0.0001f;

static float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
static float Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }

Bounds BoundsOf(std::span<const Vec2> points) {
  if (points.empty()) return {};
  Vec2 low = points[0], high = points[0];
  for (Vec2 p : points) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
  return Bounds::Between(low, high);
}

bool PolygonContains(std::span<const Vec2> polygon, Vec2 point) {
  bool inside = false;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    Vec2 a = polygon[i], b = polygon[j];
    // Only edges whose ends lie on different sides of the point's height count. Level edges drop
    // out here, so the division below has no zero divisor. In the square (0,0) (4,0) (4,4) (0,4),
    // the point (1,2) lies left of the right edge alone: one flip, so it is inside.
    if ((point.y < a.y) == (point.y < b.y)) continue;
    if (point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

float SquaredDistanceToSegment(Vec2 point, Vec2 from, Vec2 to) {
  Vec2 along = to - from;
  float squaredLength = along.SquaredLength();
  // Equal ends would make t zero divided by zero.
  if (squaredLength == 0) return (point - from).SquaredLength();
  // For (6,3) and the segment (0,0) to (4,0), 24 / 16 = 1.5 is cut to 1, so the end (4,0) is
  // nearest and the result is 13.
  float t = std::clamp(Dot(point - from, along) / squaredLength, 0.0f, 1.0f);
  return (point - Lerp(from, to, t)).SquaredLength();
}

float SquaredDistanceToLine(Vec2 point, std::span<const Vec2> line) {
  float nearest = std::numeric_limits<float>::infinity();
  for (size_t i = 1; i < line.size(); ++i)
    nearest = std::min(nearest, SquaredDistanceToSegment(point, line[i - 1], line[i]));
  return nearest;
}

float SquaredDistanceToBorder(Vec2 point, std::span<const Vec2> polygon) {
  if (polygon.empty()) return std::numeric_limits<float>::infinity();
  // The open row lacks the closing edge, so it is measured separately. A polygon of one point is
  // covered by that edge alone.
  return std::min(SquaredDistanceToLine(point, polygon),
                  SquaredDistanceToSegment(point, polygon.back(), polygon.front()));
}

bool SegmentsCross(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
  float sideOfA = Cross(d - c, a - c), sideOfB = Cross(d - c, b - c);
  float sideOfC = Cross(b - a, c - a), sideOfD = Cross(b - a, d - a);
  auto opposite = [](float x, float y) {
    return std::min(x, y) < -Tolerance && std::max(x, y) > Tolerance;
  };
  if (opposite(sideOfA, sideOfB) && opposite(sideOfC, sideOfD)) return true;

  auto touches = [](float side, Vec2 p, Vec2 from, Vec2 to) {
    // A side near zero only puts the point on the endless line through the segment; the box keeps
    // it between the ends.
    return std::abs(side) <= Tolerance && p.x >= std::min(from.x, to.x) - Tolerance &&
           p.x <= std::max(from.x, to.x) + Tolerance && p.y >= std::min(from.y, to.y) - Tolerance &&
           p.y <= std::max(from.y, to.y) + Tolerance;
  };
  return touches(sideOfA, a, c, d) || touches(sideOfB, b, c, d) || touches(sideOfC, c, a, b) ||
         touches(sideOfD, d, a, b);
}

bool CircleTouchesCircle(Vec2 center, float radius, Vec2 otherCenter, float otherRadius) {
  float reach = radius + otherRadius;
  return (center - otherCenter).SquaredLength() <= reach * reach;
}

bool CircleTouchesLine(Vec2 center, float radius, std::span<const Vec2> line) {
  return SquaredDistanceToLine(center, line) <= radius * radius;
}

bool CircleTouchesPolygon(Vec2 center, float radius, std::span<const Vec2> polygon) {
  // A circle deep inside may be far from every edge, so the border distance alone would miss it.
  return PolygonContains(polygon, center) ||
         SquaredDistanceToBorder(center, polygon) <= radius * radius;
}
