/*
 * Loads the real world scene and tries out its maps: the middle of each has to be a place to
 * enter, and fifty random voyages per map have to find a route that stays in the sea and off the
 * islands. The random numbers have a fixed seed, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include "engine/colliders.h"
#include "engine/grid.h"
#include "engine/random.h"
#include "engine/world.h"
#include "world/edge_spawn_safety.h"
#include "world/grid_pathfinder.h"

// The seas that players sail on, whoever changed them last.
TEST(SeaMaps, AreSafeToEnterAndToSail) {
  World world;
  WorldScope scope(world);
  world.LoadScenes({"world"});
  const Grid* grid = world.FindFirst<Grid>();
  ASSERT_TRUE(grid);

  int maps = 0;
  Random random(1);
  std::vector<Cell> route;
  for (Object* map : world.Roots()) {
    const Object* bounds = map->Child("SeaBounds " + map->name);
    if (!bounds) continue;
    ++maps;
    const BoxCollider* sea = bounds->Get<BoxCollider>();
    EXPECT_TRUE(EdgeSpawnSafety::IsSafeSpawnPosition(grid, sea, map->Position().XY(), 8))
        << map->name;

    auto somewhere = [&] {
      Vec3 place = random.InBox(sea->WorldBounds());
      return grid->At(EdgeSpawnSafety::GetSafeGridPosition(grid, sea, place, 64).XY());
    };
    for (int voyage = 0; voyage < 50; ++voyage) {
      Cell from = somewhere(), to = somewhere();
      ASSERT_TRUE(ServerGridPathfinder::TryBuildRoute(grid, sea, from, to, {}, route, 500));
      Vec2 last = grid->Center(from);
      for (Cell cell : route) {
        Vec2 at = grid->Center(cell);
        // Looks between the cell centres as well, since a line between two free cells could still
        // cut an island.
        for (float part : {0.25f, 0.5f, 0.75f, 1.0f})
          ASSERT_FALSE(EdgeSpawnSafety::IsBlocked(Lerp(last, at, part))) << map->name;
        ASSERT_TRUE(sea->Touches(at, 0.5f)) << map->name << " at " << at.x << ", " << at.y;
        last = at;
      }
    }
  }
  // Without this count the test would also pass if no bounds were found.
  EXPECT_EQ(maps, 22);
}
