/*
 * Run queues work and releases one permit of the semaphore; a thread in Serve takes a permit, then
 * the oldest work, and runs it outside the lock.
 */
#include "engine/worker_pool.h"

#include <exception>
#include <utility>

#include "engine/log.h"

WorkerPool::~WorkerPool() {
  // Permits for queued work are still there, so a thread meets an empty queue only after all of it
  // has been taken.
  wake.release(std::ptrdiff_t(threads.size()));  // who then finds nothing to do ends
  for (auto& thread : threads) thread.join();
}

void WorkerPool::Run(std::function<void()> work) {
  {
    std::lock_guard lock(mutex);
    queue.push_back(std::move(work));
    // With 2 threads, 1 busy and 1 piece queued, no thread is added; a second queued piece adds
    // one.
    if (busy + int(queue.size()) > int(threads.size()) && int(threads.size()) < maxThreads)
      threads.emplace_back([this] { Serve(); });
  }
  wake.release();
}

void WorkerPool::Drain() {
  std::unique_lock lock(mutex);
  idle.wait(lock, [this] { return queue.empty() && busy == 0; });
}

void WorkerPool::Serve() {
  for (;;) {
    wake.acquire();
    std::unique_lock lock(mutex);
    if (queue.empty()) break;
    auto work = std::move(queue.front());
    queue.pop_front();
    ++busy;
    lock.unlock();
    try {
      work();
    } catch (const std::exception& error) {
      LogError("Background work failed: ", error.what());
    }
    work = nullptr;  // what it holds is released before Drain returns
    lock.lock();
    if (--busy == 0 && queue.empty()) idle.notify_all();
  }
}

WorkerPool& Workers() {
  static WorkerPool pool(16);  // its threads mostly wait for the database
  return pool;
}
