/*
 * Plans voyages over a small sea with rocks placed by cell. Short routes are compared cell by
 * cell, since the order of the steps matters and not just the arrival; for the long one the test
 * checks that its steps join up and avoid rocks. A route leaves out the starting cell, ends with
 * the target and has no diagonal steps.
 */
#include "world/route_planner.h"

#include <gtest/gtest.h>

#include "world/island_outline.h"
#include "world/navigation_grid.h"

// A square sea of 60 x 60 with a rock in each of the given cells.
static ServerNavigationGrid SeaWithRocks(const std::vector<Cell>& cells) {
  std::vector<IslandOutline> rocks;
  for (Cell cell : cells) {
    Vec2 p = CellGrid().Center(cell);
    // A tiny triangle in the middle blocks its cell and leaves the neighbouring cells open to
    // routes.
    rocks.emplace_back(std::vector{p - Vec2{0.1f, 0}, p + Vec2{0, 0.05f}, p + Vec2{0.1f, 0}});
  }
  return ServerNavigationGrid({}, Bounds::Between({-30, -30}, {30, 30}), rocks);
}

TEST(RoutePlanner, SailsStraightOrTheNaturalWayAroundIslands) {
  const std::vector<Cell> wall = {{3, -1}, {3, 0}, {3, 1}};
  struct {
    std::vector<Cell> rocks;
    Cell to;
    std::optional<Cell> previous;
    std::vector<Cell> route;
  } cases[] = {
      {{}, {3, 1}, {}, {{1, 0}, {2, 0}, {3, 0}, {3, 1}}},
      {{}, {1, 3}, {}, {{0, 1}, {0, 2}, {1, 2}, {1, 3}}},
      {{}, {0, 0}, Cell{1, 0}, {}},
      {{}, {-2, 0}, Cell{-1, 0}, {{-1, 0}, {-2, 0}}},
      {{{-2, 0}}, {-3, 0}, {}, {{-1, 0}, {-1, -1}, {-2, -1}, {-3, -1}, {-3, 0}}},
      {{{-2, 0}}, {-3, 0}, Cell{-1, 0}, {{0, -1}, {-1, -1}, {-2, -1}, {-3, -1}, {-3, 0}}},
      {wall,
       {6, 0},
       Cell{-1, 0},
       {{1, 0}, {2, 0}, {2, -1}, {2, -2}, {3, -2}, {4, -2}, {5, -2}, {5, -1}, {6, -1}, {6, 0}}},
      {wall, {6, 1}, {}, {{1, 0}, {2, 0}, {2, 1}, {2, 2}, {3, 2}, {4, 2}, {5, 2}, {6, 2}, {6, 1}}},
  };
  // Planner and route are shared by the voyages, so Plan has to clear what the last one left: the
  // voyage to its own start must give an empty route. The previous cell settles ties: around the
  // rock at (-2, 0) both ways take 5 steps, and coming from (-1, 0) the ship doesn't turn back
  // into it.
  RoutePlanner planner;
  std::vector<Cell> route;
  for (auto& voyage : cases) {
    auto sea = SeaWithRocks(voyage.rocks);
    EXPECT_TRUE(planner.Plan(sea, {}, voyage.to, voyage.previous, 200, route));
    EXPECT_EQ(route, voyage.route) << "to " << voyage.to.x << ", " << voyage.to.y;
  }
}

TEST(RoutePlanner, RefusesWhatCannotBeReached) {
  struct {
    Cell from, to;
    int maxSteps;
  } cases[] = {
      {{0, 0}, {5, 0}, 4},       // too far
      {{0, 0}, {5, 0}, 0},       //
      {{0, 0}, {10, 0}, 200},    // a rock
      {{10, 0}, {0, 0}, 200},    //
      {{0, 0}, {11, 0}, 200},    // a lagoon
      {{0, 0}, {12, 0}, 13},     // too far around the rocks
      {{900, 0}, {900, 1}, 200}  // beyond the sea
  };
  // Four of the rocks enclose (11, 0) on its four sides, which is enough without diagonal steps.
  auto sea = SeaWithRocks({{10, 0}, {11, 1}, {11, -1}, {12, 0}, {13, 0}});
  RoutePlanner planner;
  std::vector<Cell> route;
  for (auto& voyage : cases)
    EXPECT_FALSE(planner.Plan(sea, voyage.from, voyage.to, {}, voyage.maxSteps, route))
        << "to " << voyage.to.x << " in " << voyage.maxSteps;
}

// Two long walls, the second reaching beyond the search for a whole way: only detours get around
// it.
TEST(RoutePlanner, GoesAroundLongWallsOneByOne) {
  std::vector<Cell> walls;
  for (int y = -60; y <= 20; ++y) walls.push_back({2, y});
  for (int y = -60; y <= 40; ++y) walls.push_back({6, y});
  auto sea = SeaWithRocks(walls);
  std::vector<Cell> route;
  ASSERT_TRUE(RoutePlanner().Plan(sea, {}, {30, 0}, {}, 200, route));
  // Starts as the same default cell that the voyage does, so the first step is checked too.
  Cell last;
  for (Cell cell : route) {
    EXPECT_EQ(StepsBetween(last, cell), 1);
    EXPECT_FALSE(sea.IsBlocked(cell));
    last = cell;
  }
  EXPECT_EQ(last, (Cell{30, 0}));
}
