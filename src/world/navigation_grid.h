#pragma once
#include <span>
#include <vector>

#include "engine/cell_grid.h"

class BoxCollider;
class Grid;
struct IslandOutline;

// The server's chart of one sea map: which cells a ship may enter. It is drawn once from the
// islands' shores and never changes. Everything beyond its rectangle is blocked.
class ServerNavigationGrid {
 public:
  ServerNavigationGrid(const CellGrid& grid, const Bounds& sea,
                       std::span<const IslandOutline> islands);
  // The chart of a map, drawn when it is first asked for; none without a grid or the map's sea box.
  static const ServerNavigationGrid* GetOrBuild(const Grid* grid, const BoxCollider* sea);

  bool Contains(Cell cell) const {
    return cell.x >= low.x && cell.x <= high.x && cell.y >= low.y && cell.y <= high.y;
  }
  bool IsBlocked(Cell cell) const { return !Contains(cell) || waters[Index(cell)] == Land; }
  // Whether free cells lead from one cell to the other.
  bool AreConnected(Cell a, Cell b) const {
    return !IsBlocked(a) && !IsBlocked(b) && waters[Index(a)] == waters[Index(b)];
  }

  // Cells are numbered row by row.
  int Index(Cell cell) const { return cell.x - low.x + width * (cell.y - low.y); }
  Cell CellAt(int index) const { return {low.x + index % width, low.y + index / width}; }
  int Count() const { return int(waters.size()); }
  int Width() const { return width; }

 private:
  static constexpr int Land = 0, Unnumbered = -1;
  void Block(const IslandOutline& island, const CellGrid& grid);
  void NumberWaters();

  Cell low, high;
  int width;
  std::vector<int32_t> waters;  // the number of the connected water that a cell belongs to
};
