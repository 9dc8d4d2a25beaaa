/*
 * Checks where ships may appear and sail around one island, whose simple outline lets the expected
 * places be worked out by hand. EdgeSpawnSafety looks at the islands as they are in the current
 * frame, while ServerGridPathfinder keeps the chart it once made. The tests move or destroy the
 * island to show this difference, so the order of queries and changes matters in them.
 */
#include "world/edge_spawn_safety.h"

#include <gtest/gtest.h>

#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/world.h"
#include "world/grid_pathfinder.h"

// A sea of 40 x 40 around an island from (-3, -2) to (3, 2).
struct SeaWithIsland : testing::Test {
  // The members are built in this order: the scope needs the world, and the objects after it are
  // created in that world.
  World world;
  WorldScope scope{world};
  Grid& grid = world.Create("Grid").Add<Grid>();
  BoxCollider& sea = world.Create("SeaBounds 1-1").Add<BoxCollider>();
  Object& island = world.Create("Big ISLAND rocks");

  SeaWithIsland() {
    sea.size = {40, 40};
    island.Add<PolylineCollider>().points = {{-3, -2}, {3, -2}, {3, 2}, {-3, 2}};
  }
};

TEST_F(SeaWithIsland, SpawnsKeepClearOfShoresAndBorders) {
  struct {
    Vec3 wanted;
    // The free place lies 1.5 off the shore: from 3.5 it moves out to 3 + 1.5 = 4.5, and from the
    // middle the upper shore is nearest, 2 + 1.5 = 3.5.
    Vec3 got;  // without a grid
  } cases[] = {{{10, 10, 5}, {10, 10}}, {{3.5f, 0, 5}, {4.5f, 0}}, {{0, 0, 5}, {0, 3.5f}}};
  for (auto& [wanted, got] : cases) {
    Vec3 place = EdgeSpawnSafety::GetSafeGridPosition(&grid, &sea, wanted, 64);
    EXPECT_EQ(place, Vec3(grid.Center(grid.At(place.XY())), 5));
    EXPECT_TRUE(EdgeSpawnSafety::IsSafeSpawnPosition(&grid, &sea, place.XY()));
    EXPECT_LT(Distance(place.XY(), wanted.XY()), 5);
    // The distance to the island's rectangle. A negative part means within its width or height and
    // counts as 0: (4.5, 0) gives 1.5 and -2, so 1.5.
    float outsideX = std::abs(place.x) - 3, outsideY = std::abs(place.y) - 2;
    EXPECT_GE(Vec2(std::max(outsideX, 0.f), std::max(outsideY, 0.f)).Length(), 1.397f);

    Vec3 free = EdgeSpawnSafety::FindNearestFreeWorld(wanted, &sea, 0.5f, 64);
    EXPECT_LT((free - got).Length(), 1e-4f) << free.x << ", " << free.y;
  }
  // The sea ends at 20, so a place at 25 must be brought back inside.
  Vec3 inside = EdgeSpawnSafety::GetSafeGridPosition(&grid, &sea, {25, 0}, 64);
  EXPECT_TRUE(sea.Contains(inside.XY()));
}

TEST_F(SeaWithIsland, IslandsThatAppearAreSeenInTheNextFrame) {
  // The place is in the water, 0.1 from the shore. The question about the cell keeps a distance
  // from land and says blocked, while the one about the point looks at the point alone.
  Cell shore = grid.At({3.1f, 0.25f});
  EXPECT_TRUE(EdgeSpawnSafety::IsBlocked(&grid, shore));
  EXPECT_FALSE(EdgeSpawnSafety::IsBlocked(Vec2{3.1f, 0.25f}));
  island.SetPosition({10, 0});
  world.Step(0.02);
  EXPECT_FALSE(EdgeSpawnSafety::IsBlocked(&grid, shore));
  EXPECT_TRUE(EdgeSpawnSafety::IsBlocked(Vec2{10, 0}));
}

// The chart is made from the scene once and keeps its islands.
TEST_F(SeaWithIsland, ShipsAreRoutedAroundIslandsOfTheScene) {
  Cell middle = grid.At({0, 0}), free = grid.At({10, 0});
  EXPECT_TRUE(ServerGridPathfinder::IsBlocked(&grid, &sea, middle));
  EXPECT_FALSE(ServerGridPathfinder::IsBlocked(&grid, &sea, free));
  // Without a sea no cell counts as open water.
  EXPECT_TRUE(ServerGridPathfinder::IsBlocked(&grid, nullptr, free));

  auto nearest = ServerGridPathfinder::TryFindNearestFree(&grid, &sea, middle, 64);
  ASSERT_TRUE(nearest);
  EXPECT_FALSE(ServerGridPathfinder::IsBlocked(&grid, &sea, *nearest));
  // One step from the middle doesn't get clear of the island, so the search has to give up instead
  // of returning a blocked cell.
  EXPECT_FALSE(ServerGridPathfinder::TryFindNearestFree(&grid, &sea, middle, 1));

  std::vector<Cell> route;
  Cell west = grid.At({-10, 0});
  // The queries above have already made the chart. The straight way from -10 to 10 would now be
  // clear, yet the route must still go around.
  world.Destroy(&island);
  EXPECT_TRUE(ServerGridPathfinder::TryBuildRoute(&grid, &sea, west, free, {}, route, 200));
  EXPECT_EQ(route.back(), free);
  for (Cell cell : route) {
    Vec2 at = grid.Center(cell);
    EXPECT_FALSE(std::abs(at.x) < 3 && std::abs(at.y) < 2) << at.x << ", " << at.y;
  }
}
