/*
 * Checks that the pool gives a released component out again, woken and without a parent, but just
 * to a request for exactly its class.
 */
#include "client/view/universal_object_pool.h"

#include <gtest/gtest.h>

namespace {
struct Splash : Component, IUniversalPoolable {
  int uses = 0;
  void OnAcquireFromPool() override { ++uses; }
};
// Derived from Splash, so a pool that accepted subclasses would hand it out as one.
struct BigSplash : Splash {};

TEST(UniversalObjectPool, HandsOutWhatWasReleasedOfTheSameClass) {
  World world;
  WorldScope scope(world);
  Splash& splash = UniversalObjectPool::Acquire<Splash>();
  BigSplash& big = UniversalObjectPool::Acquire<BigSplash>();
  UniversalObjectPool::Release(splash);
  UniversalObjectPool::Release(big);
  EXPECT_FALSE(splash.GetObject().IsActive());

  EXPECT_EQ(&UniversalObjectPool::Acquire<Splash>(), &splash);
  EXPECT_TRUE(splash.GetObject().IsActive());
  EXPECT_EQ(splash.GetObject().Parent(), nullptr);
  // The hook ran for the new object as well as for the reused one.
  EXPECT_EQ(splash.uses, 2);
  EXPECT_NE(&UniversalObjectPool::Acquire<Splash>(), &big);

  // Destroyed while it lies in the pool, which must then create another.
  world.Destroy(&big.GetObject());
  EXPECT_NE(&UniversalObjectPool::Acquire<BigSplash>(), &big);
}
}  // namespace
