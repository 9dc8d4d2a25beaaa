#pragma once
#include <cstddef>
#include <memory>

size_t NextWorldSlot();
std::shared_ptr<void>& WorldSlot(size_t index);  // of the current world

// A static that exists once per world:  static inline PerWorld<int> aliveCount;
// It is made at its first use and destroyed after the world's objects.
template <class T>
class PerWorld {
 public:
  T& operator*() const {
    if (void* found = WorldSlot(index).get()) return *static_cast<T*>(found);
    auto made = std::make_shared<T>();  // which may make others and move the slots
    WorldSlot(index) = made;
    return *made;
  }
  T* operator->() const { return &**this; }

 private:
  const size_t index = NextWorldSlot();
};
