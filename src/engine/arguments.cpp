/*
 * Searches the current world's arguments from the front, so the first occurrence of a flag counts.
 */
#include "engine/arguments.h"

#include <algorithm>

#include "engine/text.h"
#include "engine/world.h"

static auto Find(std::string_view flag) {
  auto& arguments = World::Current().arguments;
  return std::find_if(arguments.begin(), arguments.end(),
                      [&](auto& argument) { return EqualsIgnoreCase(argument, flag); });
}

bool HasArgument(std::string_view flag) { return Find(flag) != World::Current().arguments.end(); }

std::optional<std::string_view> ArgumentAfter(std::string_view flag) {
  auto end = World::Current().arguments.end(), found = Find(flag);
  // The step forward happens only if the flag was found; a flag in last place has no value.
  if (found == end || ++found == end) return {};
  return *found;
}

bool IsArgumentOn(std::string_view flag) {
  // A flag in last place gets "yes" here, and any following word but the three counts as yes too:
  // "-log -fast" is on, "-log No" is off.
  const std::string_view value = ArgumentAfter(flag).value_or("yes");
  return HasArgument(flag) && !EqualsIgnoreCase(value, "0") && !EqualsIgnoreCase(value, "false") &&
         !EqualsIgnoreCase(value, "no");
}
