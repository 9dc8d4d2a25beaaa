#pragma once
#include <vector>

#include "engine/cell_grid.h"

// The shore of an island in world coordinates, closed from its last point to its first. Ships keep
// off every cell that it touches.
struct IslandOutline {
  IslandOutline() = default;
  explicit IslandOutline(std::vector<Vec2> points);

  bool Contains(Vec2 point) const;
  bool IsWithin(float distance, Vec2 point) const;  // of the shore itself, from either side
  bool Blocks(Cell cell, const CellGrid& grid) const;

  std::vector<Vec2> points;
  Bounds bounds;  // a little larger than the points
};

// Reads the shores of all active islands: closed polylines on the layer "island", or on objects
// that have "island" in their name. Reuses what `islands` held before.
void FindIslands(std::vector<IslandOutline>& islands);
