/*
 * Keeps two linked lists: a shared stack that pushers add to atomically, and one that belongs to
 * the taker alone. When its own list is empty, Take grabs the whole stack at once and reverses it.
 */
#include "engine/action_queue.h"

#include <memory>
#include <utility>

ActionQueue::~ActionQueue() {
  // Actions still waiting are freed without being run.
  while (Take()) {
  }
}

void ActionQueue::Push(std::function<void()> action) {
  if (!action) return;  // Take would report it as "none"
  auto* entry = new Entry{std::move(action), newest.load(std::memory_order_relaxed)};
  // A failed exchange writes the current newest into entry->next, so the loop can retry with an
  // empty body. Release pairs with the acquire in Take, which therefore sees complete entries.
  while (!newest.compare_exchange_weak(entry->next, entry, std::memory_order_release,
                                       std::memory_order_relaxed)) {
  }
}

std::function<void()> ActionQueue::Take() {
  if (!oldest && newest.load(std::memory_order_relaxed)) {
    Entry* pushed = newest.exchange(nullptr, std::memory_order_acquire);
    // Pushes of 1, 2, 3 arrive linked as 3, 2, 1 and leave this loop as 1, 2, 3.
    while (pushed) {
      Entry* before = std::exchange(pushed->next, oldest);
      oldest = std::exchange(pushed, before);
    }
  }
  if (!oldest) return {};
  std::unique_ptr<Entry> taken(std::exchange(oldest, oldest->next));
  return std::move(taken->action);
}
