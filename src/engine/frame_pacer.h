#pragma once
#include <cstdint>

class World;

// Starts frames on a fixed grid of absolute deadlines, so that late wake-ups never add up. A missed
// slot is skipped, not caught up.
class FramePacer {
 public:
  FramePacer();
  // Sleeps to the next slot and returns the seconds since the frame before. Rate 0: no sleep.
  double WaitForFrame(int framesPerSecond);

 private:
  int64_t last, slot;  // nanoseconds of the steady clock
};

// Steps a world in real time until it quits: by itself, or once for SIGTERM, SIGINT or SIGHUP.
void RunUntilQuit(World& world);
