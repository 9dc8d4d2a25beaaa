/*
 * Loads the real world scene and checks, by map name and distance, which places count as near a
 * guild island.
 */
#include "guilds/guild_island_spawner.h"

#include <gtest/gtest.h>

#include "engine/world.h"

TEST(GuildIslandSpawner, KnowsWhatIsNearItsIsland) {
  World world;
  WorldScope scope(world);
  world.LoadScenes({"world"});  // the island of map 5-1 is at (0, 312), a tower at (5, 312)
  // With 7 as the distance, x = 12 lies exactly 7 from the tower at x = 5 and still counts; 12.01
  // does not. Map names must match exactly, so a trailing space fails.
  const struct {
    const char* map;
    Vec2 place;
    bool isNear;
  } cases[] = {{"5-1", {12, 312}, true},  {"5-1", {12.01f, 312}, false}, {"5-1", {0, 312}, true},
               {"5-2", {12, 312}, false}, {"5-2", {145, 312}, true},     {"1-1", {0, 12}, false},
               {"5-1 ", {0, 312}, false}, {"", {0, 312}, false}};
  for (const auto& c : cases)
    EXPECT_EQ(GuildIslandSpawner::IsNearGuildIsland(c.map, Vec3(c.place), 7), c.isNear)
        << c.map << " " << c.place.x;
}
