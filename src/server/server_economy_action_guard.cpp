/*
 * Notes when a player's request in a scope began and refuses another until End erases the note or
 * it is 15 seconds old.
 */
#include "server/server_economy_action_guard.h"

#include <map>

#include "engine/world.h"

static constexpr double busyTimeoutSeconds = 15;

static const PerWorld<std::map<std::pair<int, std::string>, double>> busySince;

bool ServerEconomyActionGuard::TryBegin(int playerId, const std::string& scope) {
  if (playerId < 1) return false;
  const double now = World::Current().time;
  const auto [mark, isNew] = busySince->try_emplace({playerId, scope}, now);
  // A mark that is old enough passes and is started again below.
  if (!isNew && now - mark->second < busyTimeoutSeconds) return false;
  mark->second = now;
  return true;
}

void ServerEconomyActionGuard::End(int playerId, const std::string& scope) {
  busySince->erase({playerId, scope});
}
