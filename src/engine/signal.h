#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/ref.h"

class Component;
void ReportException(const Component* where, const char* step);  // call it inside a catch block

// An event that components listen to. A listener belongs to the component that adds it and vanishes
// with it. Adding and removing during the event is safe; a listener that throws is logged and the
// others still run.
template <class... Args>
class Signal {
 public:
  using Action = std::function<void(Args...)>;

  void Add(Component& owner, Action action) {
    // A rare event must not collect the dead for hours.
    if (listeners.size() == listeners.capacity()) Prune();
    listeners.push_back(std::make_unique<Listener>(Ref<Component>(owner), std::move(action)));
  }
  void Remove(const Component& owner) {
    for (auto& listener : listeners)
      if (listener->owner == &owner) listener->owner = nullptr;
  }
  void RemoveAll() {
    for (auto& listener : listeners) listener->owner = nullptr;
  }

  void operator()(Args... args) {
    if (listeners.empty()) return;
    ++depth;
    for (size_t i = 0, count = listeners.size(); i < count; ++i) {
      Listener& listener = *listeners[i];
      Component* owner = listener.owner.Get();
      if (!owner) continue;
      try {
        listener.action(args...);
      } catch (...) {
        ReportException(listener.owner.Get(), "listener");
      }
    }
    --depth;
    Prune();
  }

 private:
  struct Listener {
    Listener(Ref<Component> owner, Action action) : owner(owner), action(std::move(action)) {}
    Ref<Component> owner;
    Action action;
  };
  void Prune() {
    if (depth == 0) std::erase_if(listeners, [](auto& l) { return !l->owner; });
  }

  std::vector<std::unique_ptr<Listener>> listeners;
  int depth = 0;
};
