/*
 * Gives message types their ids and runs the handler installed for the id that opens a message;
 * ids without a handler are ignored.
 */
#include "net/message.h"

#include <cstdlib>
#include <mutex>
#include <stdexcept>
#include <string>
#include <unordered_map>

#include "engine/log.h"
#include "engine/text.h"
#include "net/message_handlers.h"

static std::mutex mutex;
static std::unordered_map<uint32_t, std::string>& Names() {  // before any other static
  static std::unordered_map<uint32_t, std::string> names;
  return names;
}

uint32_t NewMessageId(std::string_view name) {
  std::lock_guard lock(mutex);
  const uint32_t id = MessageIdOf(name);
  auto [found, isNew] = Names().emplace(id, name);
  if (!isNew) {
    LogError("the messages ", found->second, " and ", name, " have the same id: rename one");
    std::_Exit(1);
  }
  return id;
}

void MessageHandlers::Set(uint32_t type, Action action, bool needsPlayer, Component* owner) {
  auto& handler = byType[type];
  if (handler && handler->owner && handler->owner != owner) {
    std::lock_guard lock(mutex);
    throw std::logic_error(
        Concat(handler->owner->ClassName(), " handles ", Names()[type], " already"));
  }
  handler =
      std::make_shared<Handler>(Handler{std::move(action), needsPlayer, owner != nullptr, owner});
}

void MessageHandlers::Run(Connection* from, bool isPlayer, Reader& message) const {
  auto found = byType.find(message.ReadFixed<uint32_t>());
  if (found == byType.end()) return;
  // This copy keeps the handler alive while it runs, even if the action installs another for the
  // same type and so replaces the entry.
  const auto handler = found->second;
  if (handler->needsPlayer && !isPlayer) return;
  // An empty owner alone could also mean that there never was one; hasOwner tells that its
  // component has ended.
  if (handler->hasOwner && !handler->owner) return;
  handler->action(from, message);
}
