/*
 * Stores only the moment at which a pause ends, so nothing has to tick it down, and finds the
 * pauses of one owner by action name.
 */
#include "engine/cooldown.h"

#include <algorithm>

#include "engine/world.h"

bool Cooldown::TryBegin(double seconds) {
  if (IsRunning()) return false;
  Begin(seconds);
  return true;
}

void Cooldown::Begin(double seconds) { end = World::Current().time + seconds; }
double Cooldown::Remaining() const { return std::max(end - World::Current().time, 0.0); }

Cooldown& Cooldowns::operator[](Action action) {
  for (auto& [name, cooldown] : byAction)
    if (name == action.name) return cooldown;
  return byAction.emplace_back(action.name, Cooldown()).second;
}
