/*
 * Answers questions about routes and free cells from the chart that ServerNavigationGrid gives for
 * a grid and sea box. Routes go through a planner kept per world, while the other methods read the
 * chart directly. Without a chart there is no route, every cell counts as blocked and no free cell
 * is found.
 */
#include "world/grid_pathfinder.h"

#include "engine/cell_grid.h"
#include "engine/per_world.h"
#include "world/navigation_grid.h"
#include "world/route_planner.h"

bool ServerGridPathfinder::TryBuildRoute(const Grid* grid, const BoxCollider* sea, Cell from,
                                         Cell to, std::optional<Cell> previous,
                                         std::vector<Cell>& route, int maxSteps) {
  static const PerWorld<RoutePlanner> planner;
  // Cleared before the chart is looked up, so a failure leaves no old route behind.
  route.clear();
  auto* chart = ServerNavigationGrid::GetOrBuild(grid, sea);
  return chart && planner->Plan(*chart, from, to, previous, maxSteps, route);
}

bool ServerGridPathfinder::IsBlocked(const Grid* grid, const BoxCollider* sea, Cell cell) {
  auto* chart = ServerNavigationGrid::GetOrBuild(grid, sea);
  return !chart || chart->IsBlocked(cell);
}

std::optional<Cell> ServerGridPathfinder::TryFindNearestFree(const Grid* grid,
                                                             const BoxCollider* sea, Cell desired,
                                                             int maxRadius) {
  auto* chart = ServerNavigationGrid::GetOrBuild(grid, sea);
  if (!chart || !chart->Contains(desired)) return {};
  if (!chart->IsBlocked(desired)) return desired;
  Cell found;
  // Notes each cell before testing it. The ring walk stops at the first free one, which is then
  // what `found` holds.
  auto isFree = [&](Cell cell) { return !chart->IsBlocked(found = cell); };
  for (int radius = 1; radius <= std::max(maxRadius, 1); ++radius)
    if (AnyCellOfRing(desired, radius, isFree)) return found;
  return {};
}
