/*
 * Checks named cooldowns against the clock of the world, which moves only by world.Step. The
 * refused try after 1 second leaves 0.5 to wait, so "buy" is free again at 1.5.
 */
#include "engine/cooldown.h"

#include <gtest/gtest.h>

#include "engine/world.h"

TEST(Cooldown, CountsFromTheLastTryThatPassed) {
  World world;
  WorldScope scope(world);
  Cooldowns cooldowns;
  EXPECT_TRUE(cooldowns["buy"].TryBegin(1.5));
  EXPECT_TRUE(cooldowns["sell"].TryBegin(10)) << "actions don't hinder each other";
  world.Step(1);
  EXPECT_FALSE(cooldowns["buy"].TryBegin(1.5));
  EXPECT_EQ(cooldowns["buy"].Remaining(), 0.5);
  world.Step(0.5);
  EXPECT_FALSE(cooldowns["buy"].IsRunning()) << "the refused one didn't count";
  EXPECT_TRUE(cooldowns["buy"].TryBegin(1.5));
  // Unlike TryBegin, Begin doesn't ask whether one is running: the 3 seconds replace the 1.5 just
  // begun.
  cooldowns["buy"].Begin(3);
  EXPECT_EQ(cooldowns["buy"].Remaining(), 3);
}
