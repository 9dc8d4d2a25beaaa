/*
 * Turns seconds into short texts. Both functions first round up to whole seconds, so that 0.2 s
 * still reads "1s" and "0s" appears only when nothing is left.
 */
#include "client/hud/time_left.h"

#include <cmath>

#include "engine/numbers.h"
#include "engine/text.h"

static int WholeSeconds(float seconds) { return ToInteger<int>(std::ceil(seconds)); }

static std::string MinutesAndSeconds(int seconds) {
  return Concat(seconds / 60, ':', FormatPadded(seconds % 60, 2));
}

std::string FormatTime(float time) {
  const int seconds = WholeSeconds(time);
  if (seconds <= 0) return "0s";
  if (seconds < 60) return Concat(seconds, 's');
  return seconds % 60 == 0 ? Concat(seconds / 60, "min") : MinutesAndSeconds(seconds);
}

std::string FormatLongTime(float time) {
  const int seconds = WholeSeconds(time);
  if (seconds < 60) return FormatTime(time);
  // Beyond whole seconds the rest is cut off, not rounded. 15,600 s are 260 minutes, "4h 20m";
  // 273,600 s are 76 hours, "3d 4h".
  const int minutes = seconds / 60, hours = minutes / 60;
  if (hours >= 24) return Concat(hours / 24, "d ", hours % 24, 'h');
  return hours > 0 ? Concat(hours, "h ", minutes % 60, 'm') : MinutesAndSeconds(seconds);
}
