/*
 * Keeps the latest 64 positions in a ring and interpolates between the two that enclose a moment.
 */
#include "world/position_history.h"

#include <algorithm>

void PositionHistory::Add(double time, Vec2 position) {
  samples[count++ % samples.size()] = {time, position};
}

std::optional<Vec2> PositionHistory::At(double time) const {
  if (count == 0) return {};
  const size_t known = std::min(count, samples.size());
  const Sample* newer = &Newest(0);
  if (time >= newer->time) return newer->position;
  for (size_t age = 1; age < known; ++age) {
    const Sample& older = Newest(age);
    if (older.time <= time) {
      // The newer time is above the asked one, so the divisor is not 0. Between 1.0 and 1.2, time
      // 1.05 gives a part of 0.25.
      const double part = (time - older.time) / (newer->time - older.time);
      return Lerp(older.position, newer->position, float(part));
    }
    newer = &older;
  }
  return newer->position;
}
