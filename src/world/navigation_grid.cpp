/*
 * Charts a sea as a rectangle of cells in which land is marked and each connected stretch of water
 * has its own number. Two water cells with the same number can be reached from each other, so a
 * comparison replaces a search. Islands have to be blocked before the numbering, which spreads
 * over every cell still Unnumbered. GetOrBuild keeps one chart for each pair of grid and sea.
 */
#include "world/navigation_grid.h"

#include <deque>
#include <tuple>

#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/log.h"
#include "engine/object.h"
#include "engine/per_world.h"
#include "world/island_outline.h"

// The cells that a box may touch, as the lowest and the highest of them.
static std::pair<Cell, Cell> CellsAround(const Bounds& box, const CellGrid& grid, int margin) {
  // The grid's axes may lie slanted to the world's, so each limit comes from its own corner:
  // lowest x from bottom left, lowest y from bottom right, highest x from top right, highest y
  // from top left.
  Vec3 min = box.Min(), max = box.Max();
  Cell left = grid.At({min.x, max.y}), right = grid.At({max.x, min.y});
  Cell bottom = grid.At({min.x, min.y}), top = grid.At({max.x, max.y});
  return {{bottom.x - margin, right.y - margin}, {top.x + margin, left.y + margin}};
}

ServerNavigationGrid::ServerNavigationGrid(const CellGrid& grid, const Bounds& sea,
                                           std::span<const IslandOutline> islands) {
  std::tie(low, high) = CellsAround(sea, grid, 1);
  // Both ends belong to the chart: -3 to 4 makes 8 cells.
  width = high.x - low.x + 1;
  waters.resize(size_t(width) * (high.y - low.y + 1), Unnumbered);
  for (const IslandOutline& island : islands) Block(island, grid);
  NumberWaters();
}

void ServerNavigationGrid::Block(const IslandOutline& island, const CellGrid& grid) {
  auto [first, last] = CellsAround(island.bounds, grid, 2);
  // Clipped to the chart, since an island may reach beyond the sea and Index has no place for such
  // cells.
  for (int y = std::max(first.y, low.y); y <= std::min(last.y, high.y); ++y)
    for (int x = std::max(first.x, low.x); x <= std::min(last.x, high.x); ++x)
      if (island.Blocks({x, y}, grid)) waters[Index({x, y})] = Land;
}

void ServerNavigationGrid::NumberWaters() {
  std::vector<Cell> border;
  for (int32_t index = 0, count = 0; index < Count(); ++index) {
    if (waters[index] != Unnumbered) continue;
    waters[index] = ++count;
    border.push_back(CellAt(index));
    while (!border.empty()) {
      Cell cell = border.back();
      border.pop_back();
      // No diagonal steps, so waters that touch only at a corner get different numbers.
      for (Cell step : {Cell{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        Cell next = cell + step;
        if (!Contains(next) || waters[Index(next)] != Unnumbered) continue;
        // Numbered when it joins the border, not when it leaves, so no cell is added twice.
        waters[Index(next)] = count;
        border.push_back(next);
      }
    }
  }
}

const ServerNavigationGrid* ServerNavigationGrid::GetOrBuild(const Grid* grid,
                                                             const BoxCollider* sea) {
  struct Chart {
    Ref<const Grid> grid;
    Ref<const BoxCollider> sea;
    ServerNavigationGrid cells;
  };
  // A deque leaves its elements in place when it grows at the end. Callers hold pointers to the
  // charts, which a growing vector would move.
  static const PerWorld<std::deque<Chart>> charts;

  if (!grid || !sea) return nullptr;
  // A finished chart is returned as it was built; islands or bounds that change later don't alter
  // it.
  for (const Chart& chart : *charts)
    if (chart.grid == grid && chart.sea == sea) return &chart.cells;

  std::vector<IslandOutline> islands;
  FindIslands(islands);
  const auto& cells =
      charts->emplace_back(Chart{grid, sea, {*grid, sea->WorldBounds(), islands}}).cells;
  Log("[ServerNavigationGrid] built grid=", grid->GetObject().name,
      " bounds=", sea->GetObject().name, " cells=", cells.Count(), " size=", cells.Width(), "x",
      cells.Count() / cells.Width());
  return &cells;
}
