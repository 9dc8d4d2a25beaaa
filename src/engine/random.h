#pragma once
#include <cstdint>
#include <span>

#include "engine/vector.h"

// Random numbers for play. The same seed gives the same row of numbers. One generator belongs to
// one thread. It also serves std::shuffle and the like.
class Random {
 public:
  Random();  // a different row each time
  explicit Random(uint64_t seed) : state(seed) {}

  float Float(float low, float high);   // both ends included
  int Int(int low, int end);            // `end` excluded; `low` if the range is empty
  int IntIncluding(int low, int high);  // both ends included
  Vec2 InUnitCircle();
  Vec3 InBox(const Bounds& box);

  using result_type = uint64_t;
  static constexpr uint64_t min() { return 0; }
  static constexpr uint64_t max() { return ~uint64_t(0); }
  uint64_t operator()();

 private:
  uint64_t state;
};

// The calling thread's own generator, for work that belongs to no world.
Random& ThreadRandom();

// Soft hills and valleys from 0 to 1, about one to a unit: the same for the same place, and without
// jumps in between.
float SmoothNoise(Vec2 at);

// Bytes that nobody can foretell, for nonces and salts.
void FillSecure(std::span<uint8_t> bytes);
