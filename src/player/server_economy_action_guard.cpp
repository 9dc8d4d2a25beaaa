/*
 * Grants a player one running action per scope and world: the list holds weak marks and the guards
 * hold the strong ones, so an entry is dead once the last copy of its guard is gone.
 */
#include "player/server_economy_action_guard.h"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/world.h"

static constexpr double busyTimeoutSeconds = 15;

namespace {
struct Action {
  int playerId;
  std::string scope;
  double begin;
  std::weak_ptr<const void> mark;
};
const PerWorld<std::vector<Action>> underWay;
}  // namespace

ServerEconomyActionGuard ServerEconomyActionGuard::TryBegin(int playerId, std::string_view scope) {
  ServerEconomyActionGuard guard;
  const double now = World::Current().time;
  // Clears out ended entries and those 15 seconds old first, so they can't refuse this request.
  std::erase_if(*underWay, [&](const Action& action) {
    return action.mark.expired() || now - action.begin >= busyTimeoutSeconds;
  });
  const bool isBusy = std::any_of(underWay->begin(), underWay->end(), [&](const Action& action) {
    return action.playerId == playerId && action.scope == scope;
  });
  if (playerId < 1 || isBusy) return guard;
  // The char is never read; only its lifetime counts.
  guard.mark = std::make_shared<char>();
  underWay->push_back({playerId, std::string(scope), now, guard.mark});
  return guard;
}
