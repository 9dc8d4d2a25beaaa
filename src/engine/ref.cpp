/*
 * Lends slots to targets from a free list under one mutex and takes them back on destruction; the
 * raised generation tells old Refs from the next target.
 */
#include "engine/ref.h"

#include <deque>
#include <mutex>

namespace {
struct FreeSlots {
  std::mutex mutex;
  std::deque<Referable::Slot> all;  // never shrinks, since any Ref may still look at a slot
  Referable::Slot* first = nullptr;
};
// Not deleted, so targets destroyed at program exit still find it.
FreeSlots& Free() {
  static auto& slots = *new FreeSlots;
  return slots;
}
}  // namespace

Referable::Referable() {
  auto& free = Free();
  std::lock_guard lock(free.mutex);
  if (!free.first) free.first = &free.all.emplace_back();
  slot = free.first;
  free.first = slot->nextFree;
  generation = slot->generation;
}

// A second call, such as the destructor's, changes nothing.
void Referable::EndLife() {
  if (IsAlive()) ++slot->generation;
}

Referable::~Referable() {
  EndLife();
  auto& free = Free();
  std::lock_guard lock(free.mutex);
  slot->nextFree = free.first;
  free.first = slot;
}
