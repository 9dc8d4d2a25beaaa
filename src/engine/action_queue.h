#pragma once
#include <atomic>
#include <functional>

// The way back from background work to the thread of a world: any thread pushes, one thread takes,
// first in, first out, and nobody waits for a lock. How many actions run in a frame is the taker's
// rule. Work that may outlive the owner of the queue holds it by std::shared_ptr.
class ActionQueue {
 public:
  ActionQueue() = default;
  ~ActionQueue();
  ActionQueue(const ActionQueue&) = delete;

  void Push(std::function<void()> action);

  // The oldest action, or an empty function when there is none.
  std::function<void()> Take();

 private:
  struct Entry {
    std::function<void()> action;
    Entry* next;
  };
  std::atomic<Entry*> newest = nullptr;  // pushed entries, each pointing to the one before
  Entry* oldest = nullptr;               // entries in the order in which they are taken
};
