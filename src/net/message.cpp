#include "net/message.h"

#include <cstdlib>
#include <mutex>
#include <string>
#include <unordered_map>

#include "engine/log.h"
#include "net/message_handlers.h"

uint32_t NewMessageId(std::string_view name) {
  static std::mutex mutex;
  static std::unordered_map<uint32_t, std::string> names;
  std::lock_guard lock(mutex);
  const uint32_t id = MessageIdOf(name);
  auto [found, isNew] = names.emplace(id, name);
  if (!isNew) {
    LogError("the messages ", found->second, " and ", name, " have the same id: rename one");
    std::_Exit(1);
  }
  return id;
}

void MessageHandlers::Set(uint32_t type, Action action, bool needsAuthentication,
                          Component* owner) {
  byType[type] = std::make_shared<Handler>(
      Handler{std::move(action), needsAuthentication, owner != nullptr, owner});
}

void MessageHandlers::Run(Connection* from, bool isAuthenticated, Reader& message) const {
  auto found = byType.find(message.ReadFixed<uint32_t>());
  if (found == byType.end()) return;
  const auto handler = found->second;
  if (handler->needsAuthentication && !isAuthenticated) return;
  if (handler->hasOwner && !handler->owner) return;
  handler->action(from, message);
}
