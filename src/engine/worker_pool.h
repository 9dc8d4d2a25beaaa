#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <semaphore>
#include <thread>
#include <vector>

// Threads for work that blocks: queries, password hashes, web requests. Work holds copies, never
// objects of a world, and hands its result back through an ActionQueue. Threads start on demand.
// The destructor first finishes everything that was queued.
class WorkerPool {
 public:
  explicit WorkerPool(int maxThreads) : maxThreads(maxThreads) {}
  ~WorkerPool();
  WorkerPool(const WorkerPool&) = delete;

  // Work starts in the order queued. An exception that leaves it is logged.
  void Run(std::function<void()> work);

  // Waits until nothing is queued or running. Not for use inside work.
  void Drain();

 private:
  void Serve();

  const int maxThreads;
  // Wakes a thread for each piece of work. Signalling a condition variable would sometimes wait for
  // threads that it woke before, and a frame with them.
  std::counting_semaphore<> wake{0};
  std::mutex mutex;
  std::condition_variable idle;
  std::deque<std::function<void()>> queue;
  std::vector<std::thread> threads;
  int busy = 0;
};

// The program's own pool. The program drains it before it ends.
WorkerPool& Workers();
