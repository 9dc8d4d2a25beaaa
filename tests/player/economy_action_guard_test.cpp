/*
 * Checks that a second request of the same player and scope is refused until the last copy of the
 * first one's guard is gone or 15 seconds have passed.
 */
#include <gtest/gtest.h>

#include <functional>

#include "engine/world.h"
#include "player/server_economy_action_guard.h"

TEST(EconomyActionGuard, OneRequestPerPlayerAndScope) {
  using Guard = ServerEconomyActionGuard;
  World world;
  WorldScope scope(world);
  EXPECT_FALSE(Guard::TryBegin(0));
  auto first = Guard::TryBegin(1);
  EXPECT_TRUE(first);
  EXPECT_FALSE(Guard::TryBegin(1));
  EXPECT_TRUE(Guard::TryBegin(2));
  EXPECT_TRUE(Guard::TryBegin(1, "mail"));

  // The callback holds a copy of the guard, so clearing the first one alone does not end the
  // request.
  std::function<void()> callback = [first] {};
  first = {};
  EXPECT_FALSE(Guard::TryBegin(1)) << "its callback has yet to come";
  callback = nullptr;
  const auto stuck = Guard::TryBegin(1);
  EXPECT_TRUE(stuck);

  world.Step(14.9);
  EXPECT_FALSE(Guard::TryBegin(1));
  world.Step(0.1);
  const auto next = Guard::TryBegin(1);
  EXPECT_TRUE(next) << "a request that never ended no longer counts";
  // The old guard is still held here, yet the new request blocks others in its own right.
  EXPECT_FALSE(Guard::TryBegin(1));
}
