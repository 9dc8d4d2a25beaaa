#pragma once
#include <array>
#include <optional>

#include "engine/vector.h"

// Where a ship was during the last second or so.
class PositionHistory {
 public:
  void Add(double time, Vec2 position);  // times never go back
  void Clear() { count = 0; }
  // Before and after all that is known, the ship was where it is first and last known to have been.
  std::optional<Vec2> At(double time) const;

 private:
  struct Sample {
    double time;
    Vec2 position;
  };
  const Sample& Newest(size_t age) const { return samples[(count - 1 - age) % samples.size()]; }

  std::array<Sample, 64> samples;
  size_t count = 0;  // ever added
};
