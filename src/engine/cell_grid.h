#pragma once
#include <cmath>

#include "engine/numbers.h"
#include "engine/vector.h"

// The isometric grid of the sea. A cell is a diamond, width across and height from tip to tip; the
// x axis of the cells runs up to the right, the y axis up to the left.
struct CellGrid {
  float width = 1, height = 0.5f;

  // Sums in double: far from the origin a float would move points across a cell's border.
  Cell At(Vec2 point) const {
    double right = point.x / double(width), up = point.y / double(height);
    return {ToInteger<int32_t>(std::floor(up + right)), ToInteger<int32_t>(std::floor(up - right))};
  }
  Vec2 Center(Cell cell) const {
    double x = cell.x, y = cell.y;
    return {float((x - y) * width / 2), float((x + y + 1) * height / 2)};
  }
};

// Visits the cells at `radius` around a centre (the border of a square), lower and upper row first,
// until `visit` returns true. Returns whether it did.
template <class Visit>
bool AnyCellOfRing(Cell center, int radius, Visit&& visit) {
  Cell low = center - Cell{radius, radius}, high = center + Cell{radius, radius};
  for (int x = low.x; x <= high.x; ++x)
    if (visit(Cell{x, low.y}) || visit(Cell{x, high.y})) return true;
  for (int y = low.y + 1; y < high.y; ++y)
    if (visit(Cell{low.x, y}) || visit(Cell{high.x, y})) return true;
  return false;
}
