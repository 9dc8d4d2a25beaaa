#pragma once
#include <span>

// Keeps a mix from becoming louder than a loudspeaker can play. It turns all of it down in time and
// slowly up again, so that twenty cannons sound loud and not torn.
class Limiter {
 public:
  static constexpr int kBlock = 256;  // of two samples each, left and right

  // Replaces a block by the one before it, at the right gain.
  void Process(std::span<float, kBlock * 2> block);

 private:
  float held[kBlock * 2] = {};
  float heldBears = 1;  // the gain at which the held block is not too loud
  float gain = 1;       // at its beginning
};
