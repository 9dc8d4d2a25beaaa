#pragma once
#include <optional>
#include <string_view>

// Questions about the command line of the current world. A flag counts in any case.
bool HasArgument(std::string_view flag);
std::optional<std::string_view> ArgumentAfter(std::string_view flag);

// "-flag" alone or before another flag means yes; "-flag no" (or 0, false) takes it back.
bool IsArgumentOn(std::string_view flag);
