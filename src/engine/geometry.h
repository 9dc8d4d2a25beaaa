#pragma once
#include <span>

#include "engine/vector.h"

// Shapes in the plane. A polygon is a row of points, closed from the last to the first.

Bounds BoundsOf(std::span<const Vec2> points);
bool PolygonContains(std::span<const Vec2> polygon, Vec2 point);

float SquaredDistanceToSegment(Vec2 point, Vec2 from, Vec2 to);
float SquaredDistanceToLine(Vec2 point, std::span<const Vec2> line);  // an open row of points
float SquaredDistanceToBorder(Vec2 point, std::span<const Vec2> polygon);

// Touching counts, and so does running along each other.
bool SegmentsCross(Vec2 a, Vec2 b, Vec2 c, Vec2 d);
bool CircleTouchesCircle(Vec2 center, float radius, Vec2 otherCenter, float otherRadius);
bool CircleTouchesLine(Vec2 center, float radius, std::span<const Vec2> line);
bool CircleTouchesPolygon(Vec2 center, float radius, std::span<const Vec2> polygon);
