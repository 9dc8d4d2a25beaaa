/*
 * Keeps points and cells within an optional rectangle of sea; without a box every point counts as
 * inside.
 */
#include "world/sea_area.h"

#include <algorithm>

// Needs a box: both callers return before this when there is none.
Bounds SeaArea::Widened() const {
  Bounds area = box->WorldBounds();
  const float more = std::max(tolerance, 0.f);
  area.halfSize += Vec3(more, more);
  return area;
}

bool SeaArea::Contains(Vec2 point) const {
  if (!box) return true;
  const Bounds area = Widened();
  return area.Contains(Vec3(point, area.center.z));
}

Cell SeaArea::NearestCell(const CellGrid& grid, Vec2 point) const {
  if (!box) return grid.At(point);
  const Vec3 low = Widened().Min(), high = Widened().Max();
  point = {std::clamp(point.x, low.x, high.x), std::clamp(point.y, low.y, high.y)};
  const Cell cell = grid.At(point);
  if (Contains(grid.Center(cell))) return cell;

  // The border cuts this cell and leaves its centre outside.
  Cell nearest = cell;
  // If no neighbour's centre is inside either, the cut cell itself is returned; of two equally
  // near ones the first visited wins.
  float least = INFINITY;
  AnyCellOfRing(cell, 1, [&](Cell neighbour) {
    const Vec2 center = grid.Center(neighbour);
    const float distance = Distance(center, point);
    if (Contains(center) && distance < least) nearest = neighbour, least = distance;
    return false;
  });
  return nearest;
}
