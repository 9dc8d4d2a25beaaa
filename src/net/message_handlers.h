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

  // Replaces the handler that the type had. One that belongs to a component ends with it.
  void Set(uint32_t type, Action action, bool needsAuthentication, Component* owner);
  // Throws a WireError for a message that cannot be read.
  void Run(Connection* from, bool isAuthenticated, Reader& message) const;

 private:
  struct Handler {
    Action action;
    bool needsAuthentication, hasOwner;
    Ref<Component> owner;
  };
  std::unordered_map<uint32_t, std::shared_ptr<Handler>> byType;  // one may replace itself
};
