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
    auto& slot = WorldSlot(index);
    if (!slot) slot = std::make_shared<T>();
    return *static_cast<T*>(slot.get());
  }
  T* operator->() const { return &**this; }

 private:
  const size_t index = NextWorldSlot();
};
