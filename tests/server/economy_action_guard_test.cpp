/*
 * Starts and ends requests in a world whose clock the test moves itself: a second request of the
 * same player and scope is refused until the first is ended or 15 seconds old.
 */
#include <gtest/gtest.h>

#include "engine/world.h"
#include "server/server_economy_action_guard.h"

TEST(EconomyActionGuard, OneRequestPerPlayerAndScope) {
  using Guard = ServerEconomyActionGuard;
  World world;
  WorldScope scope(world);
  EXPECT_FALSE(Guard::TryBegin(0));
  EXPECT_TRUE(Guard::TryBegin(1));
  EXPECT_FALSE(Guard::TryBegin(1));
  EXPECT_TRUE(Guard::TryBegin(2));
  EXPECT_TRUE(Guard::TryBegin(1, "mail"));
  Guard::End(1);
  EXPECT_TRUE(Guard::TryBegin(1));
  world.Step(14.9);
  EXPECT_FALSE(Guard::TryBegin(1));
  world.Step(0.1);
  EXPECT_TRUE(Guard::TryBegin(1)) << "a request that never ended no longer counts";
  EXPECT_FALSE(Guard::TryBegin(1));
}
