#pragma once
#include <functional>
#include <memory>
#include <unordered_map>

#include "engine/component.h"
#include "net/message.h"

class Connection;

// What one side does with the messages that it receives: one function per type.
class MessageHandlers {
 public:
  using Action = std::function<void(Connection*, Reader&)>;

  // Replaces the handler that the type had. One that belongs to a component ends with it; while
  // that lives, nobody else may take its place: throws a std::logic_error.
  void Set(uint32_t type, Action action, bool needsPlayer, Component* owner);
  // Throws a WireError for a message that cannot be read.
  void Run(Connection* from, bool isPlayer, Reader& message) const;

 private:
  struct Handler {
    Action action;
    bool needsPlayer, hasOwner;
    Ref<Component> owner;
  };
  std::unordered_map<uint32_t, std::shared_ptr<Handler>> byType;  // one may replace itself
};
