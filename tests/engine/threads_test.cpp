/*
 * Puts the action queue and the worker pool under load from several threads and checks that
 * nothing is lost or reordered.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <stdexcept>

#include "engine/action_queue.h"
#include "engine/log.h"
#include "engine/worker_pool.h"

TEST(ActionQueue, KeepsEachThreadsOrder) {
  constexpr int threads = 4, each = 20000;
  ActionQueue queue;
  // Needs no lock: pool threads only push, and the actions that touch last and taken run in
  // takeAll on the test's thread.
  std::map<int, int> last;
  int taken = 0;
  WorkerPool pool(threads);
  for (int id = 0; id < threads; ++id) {
    pool.Run([&, id] {
      for (int i = 1; i <= each; ++i) {
        queue.Push([&, id, i] {
          ASSERT_EQ(last[id] + 1, i);
          last[id] = i;
          ++taken;
        });
      }
    });
  }
  auto takeAll = [&] {
    while (auto action = queue.Take()) action();
  };
  for (int i = 0; i < 1000; ++i) takeAll();  // while they push
  pool.Drain();
  takeAll();
  EXPECT_EQ(taken, threads * each);
}

TEST(WorkerPool, FinishesEverythingAndSurvivesFailures) {
  LogCapture log;
  std::atomic<int> done = 0;
  {
    WorkerPool pool(2);
    pool.Run([] { throw std::runtime_error("no luck"); });
    for (int i = 0; i < 100; ++i)
      pool.Run([&] { pool.Run([&] { ++done; }); });  // even work queued by the last work
  }
  // The pool's destructor has returned by now, so it must have finished the nested jobs too.
  EXPECT_EQ(done, 100);
  EXPECT_TRUE(log.Contains("no luck"));
}
