#pragma once
#include <cstdint>
#include <stdexcept>
#include <type_traits>

// What a Ref can point to. Each target holds a slot that outlives it: the slot's generation moves
// on when the target's life ends, and every Ref that remembers the old one reads as none.
class Referable {
 public:
  Referable(const Referable&) = delete;
  Referable& operator=(const Referable&) = delete;
  bool IsAlive() const { return slot->generation == generation; }

  struct Slot {
    uint32_t generation = 1;
    Slot* nextFree = nullptr;
  };

 protected:
  Referable();
  ~Referable();
  void EndLife();  // the memory may live on for a while

 private:
  template <class>
  friend class Ref;
  Slot* slot;
  uint32_t generation;
};

// A kept reference to an object, a component or a connection. It reads as none once its target is
// gone. Copying it costs three words, and a Ref may be captured and copied anywhere; only the
// thread of the world may look through it.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T& target) : Ref(&target) {}
  Ref(T* target) : target(target) {
    if (target) {
      slot = static_cast<const Referable*>(target)->slot;
      generation = static_cast<const Referable*>(target)->generation;
    }
  }
  template <class D>
  requires(std::is_convertible_v<D*, T*> && !std::is_same_v<D, T>) Ref(const Ref<D>& other)
      : target(other.target), slot(other.slot), generation(other.generation) {}

  explicit operator bool() const { return slot && slot->generation == generation; }
  T* Get() const { return *this ? target : nullptr; }
  T* operator->() const { return &**this; }
  T& operator*() const {  // ends the callback that forgot to ask, not the program
    if (!*this) throw std::logic_error("the target is gone");
    return *target;
  }
  bool operator==(const Ref& other) const { return Get() == other.Get(); }
  bool operator==(const T* other) const { return Get() == other; }

 private:
  template <class>
  friend class Ref;
  T* target = nullptr;
  const Referable::Slot* slot = nullptr;
  uint32_t generation = 0;
};
