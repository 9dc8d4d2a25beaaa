#pragma once
#include <string_view>

// What a guild may be called: the window refuses the rest before it asks, and the server again.
bool IsValidGuildName(std::string_view name);  // 2 to 10 letters, digits, blanks and _-.$+&!#
bool IsValidGuildTag(std::string_view tag);    // 3 capital letters, digits and _-.$+&!#
