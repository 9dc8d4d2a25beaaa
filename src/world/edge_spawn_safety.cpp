/*
 * Checks points and cells against the sea box and the island outlines, and searches outward from a
 * candidate for a place that passes. With a grid the search goes over rings of cells, without one
 * over circles of points. Neither search reports failure: when nothing is free they fall back on
 * the candidate's cell or point, so a caller who must be sure has to test the result with
 * IsSafeSpawnPosition.
 */
#include "world/edge_spawn_safety.h"

#include <algorithm>
#include <limits>
#include <numbers>

#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/world.h"
#include "world/island_outline.h"

static const std::vector<IslandOutline>& Islands() {
  struct Islands {
    // Empty until the first lookup, so that even frame 0 differs from it and fills the list.
    std::optional<uint64_t> frame;
    std::vector<IslandOutline> outlines;
  };
  static const PerWorld<Islands> islands;
  if (islands->frame != World::Current().frame) {
    islands->frame = World::Current().frame;
    FindIslands(islands->outlines);
  }
  return islands->outlines;
}

// Measures to the shores only, so a point deep inside a large island isn't near one. That is why
// the callers test IsBlocked as well.
static bool IsNearIsland(Vec2 point, float distance) {
  return std::ranges::any_of(Islands(), [&](auto& i) { return i.IsWithin(distance, point); });
}

// A step of the grid along its longer axis.
static float CellSize(const Grid& grid) {
  Vec2 origin = grid.Center({});
  // Steps of 1 and 0.5 give 1, so a clearance of 2.5 cells becomes 2.5 units along both axes.
  return std::max(Distance(origin, grid.Center({1, 0})), Distance(origin, grid.Center({0, 1})));
}

static bool IsSafePoint(Vec2 point, const BoxCollider* sea, float clearance) {
  return EdgeSpawnSafety::IsInsideBounds(sea, point) && !EdgeSpawnSafety::IsBlocked(point) &&
         !IsNearIsland(point, clearance);
}

bool EdgeSpawnSafety::IsBlocked(Vec2 point) {
  return std::ranges::any_of(Islands(), [&](auto& island) { return island.Contains(point); });
}

bool EdgeSpawnSafety::IsBlocked(const Grid* grid, Cell cell) {
  return grid &&
         std::ranges::any_of(Islands(), [&](auto& island) { return island.Blocks(cell, *grid); });
}

bool EdgeSpawnSafety::IsInsideBounds(const BoxCollider* sea, Vec2 point) {
  return !sea || sea->Contains(point);
}

bool EdgeSpawnSafety::IsFreeCell(const Grid& grid, const BoxCollider* sea, Cell cell,
                                 float clearanceCells) {
  Vec2 center = grid.Center(cell);
  return IsInsideBounds(sea, center) && !IsBlocked(&grid, cell) &&
         !IsNearIsland(center, std::max(clearanceCells, 0.0f) * CellSize(grid));
}

bool EdgeSpawnSafety::IsSafeSpawnPosition(const Grid* grid, const BoxCollider* sea, Vec2 point,
                                          float clearanceCells) {
  // Without a grid, the clearance counts directly in world units.
  if (!grid) return IsSafePoint(point, sea, std::max(clearanceCells, 0.0f));
  // The point is tested besides its cell's centre, because near the border the centre can lie
  // inside the box and the point outside.
  return IsInsideBounds(sea, point) && IsFreeCell(*grid, sea, grid->At(point), clearanceCells);
}

Vec3 EdgeSpawnSafety::GetSafeGridPosition(const Grid* grid, const BoxCollider* sea, Vec3 candidate,
                                          int maxRadius, float clearanceCells) {
  // A step of 0.5 stands in for the cell here: a clearance of 2.5 becomes 1.25 units, and a radius
  // of 4 reaches 2 units.
  if (!grid) return FindNearestFreeWorld(candidate, sea, 0.5f, maxRadius, clearanceCells);

  const Cell wanted = grid->At(candidate.XY());
  Vec2 best = grid->Center(wanted);
  if (IsFreeCell(*grid, sea, wanted, clearanceCells)) return Vec3(best, candidate.z);

  float bestDistance = std::numeric_limits<float>::infinity();
  auto keepNearest = [&](Cell cell) {
    Vec2 center = grid->Center(cell);
    float distance = (center - candidate.XY()).SquaredLength();
    // The distance is compared first, which spares the island tests for cells that couldn't win
    // anyway.
    if (distance < bestDistance && IsFreeCell(*grid, sea, cell, clearanceCells)) {
      best = center;
      bestDistance = distance;
    }
    // Returning false keeps the walk going, so the whole ring is compared instead of ending at its
    // first free cell.
    return false;
  };
  for (int radius = 1; radius <= std::max(maxRadius, 1); ++radius) {
    AnyCellOfRing(wanted, radius, keepNearest);
    if (bestDistance < std::numeric_limits<float>::infinity()) break;
  }
  return Vec3(best, candidate.z);
}

Vec3 EdgeSpawnSafety::FindNearestFreeWorld(Vec3 candidate, const BoxCollider* sea, float step,
                                           int maxSteps, float clearanceCells) {
  const Vec2 start = candidate.XY();
  // A step of 0 would put every ring on the start itself.
  step = std::max(step, 0.1f);
  const float clearance = std::max(clearanceCells, 0.0f) * step;
  if (IsSafePoint(start, sea, clearance)) return Vec3(start);
  // At least one ring is tried, even if maxSteps is 0 or negative.
  for (int ring = 1; ring <= std::max(maxSteps, 1); ++ring)
    for (int direction = 0; direction < 16; ++direction) {
      // Directions are 22.5 degrees apart, so number 4 points along positive y. All points of a
      // ring are equally far away, and the first free one is taken.
      float angle = float(direction * std::numbers::pi / 8);
      Vec2 point = start + step * float(ring) * Vec2{std::cos(angle), std::sin(angle)};
      if (IsSafePoint(point, sea, clearance)) return Vec3(point);
    }
  return Vec3(start);
}
