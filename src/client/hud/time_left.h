#pragma once
#include <string>

// How long something still takes, rounded up.
std::string FormatTime(float seconds);      // 45s, 2min, 2:05
std::string FormatLongTime(float seconds);  // 3d 4h, 4h 20m, 2:05, 45s
