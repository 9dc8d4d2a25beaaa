/*
 * Draws numbers and shapes from a 64-bit counter whose steps are scrambled, and computes noise
 * that depends on the place alone. The public draws all come down to operator(), which advances
 * the state, so the order of calls decides the results. Only FillSecure takes its bytes from
 * OpenSSL; it also seeds a Random made without a seed.
 */
#include "engine/random.h"

#include <openssl/rand.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

Random::Random() { FillSecure({reinterpret_cast<uint8_t*>(&state), sizeof state}); }

uint64_t Random::operator()() {  // SplitMix64
  uint64_t z = state += 0x9E3779B97F4A7C15;
  z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
  z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
  return z ^ (z >> 31);
}

// The upper 32 bits are divided by their own largest value, so the share reaches both 0 and 1. The
// sum is done in double and rounded to float at the end.
float Random::Float(float low, float high) {
  double share = double((*this)() >> 32) / 0xFFFFFFFF;
  return float(low + (double(high) - low) * share);
}

int Random::Int(int low, int end) { return end > low ? IntIncluding(low, end - 1) : low; }

int Random::IntIncluding(int low, int high) {
  if (high <= low) return low;
  // Counted in 64 bits, since the whole int range has 2^32 values. Multiplying and shifting scales
  // the draw without a division: for 1 to 6 the count is 6, and a draw of 0x80000000 gives 3,
  // hence 4.
  uint64_t count = uint64_t(int64_t(high) - low) + 1;
  return int(low + int64_t(((*this)() >> 32) * count >> 32));
}

Vec2 Random::InUnitCircle() {
  // Points in the corners of the square are thrown away, which keeps the rest evenly spread; a
  // call may thus use up more than two numbers.
  for (;;) {
    Vec2 point{Float(-1, 1), Float(-1, 1)};
    if (point.SquaredLength() <= 1) return point;
  }
}

Vec3 Random::InBox(const Bounds& box) {
  Vec3 low = box.Min(), high = box.Max();
  float x = Float(low.x, high.x), y = Float(low.y, high.y);  // in this order with every compiler
  return {x, y, Float(low.z, high.z)};
}

Random& ThreadRandom() {
  thread_local Random random;
  return random;
}

// Gradient noise: each whole place has a slope of its own, and between four of them the slopes
// blend.
float SmoothNoise(Vec2 at) {
  const Vec2 corner{std::floor(at.x), std::floor(at.y)}, inside = at - corner;
  auto height = [&](int right, int up) {
    const uint32_t x = uint32_t(int32_t(corner.x) + right), y = uint32_t(int32_t(corner.y) + up);
    // The hash depends only on the whole place, so neighbouring squares agree on the slope of a
    // shared corner. Its top three bits pick one of eight slopes.
    uint32_t mixed = x * 0x9E3779B1 ^ y * 0x85EBCA77;
    mixed = (mixed ^ mixed >> 15) * 0x2C1B3C6D;
    static constexpr Vec2 slopes[] = {{1, 0},
                                      {0, 1},
                                      {-1, 0},
                                      {0, -1},
                                      {0.707f, 0.707f},
                                      {-0.707f, 0.707f},
                                      {0.707f, -0.707f},
                                      {-0.707f, -0.707f}};
    const Vec2 slope = slopes[mixed >> 29], way = inside - Vec2{float(right), float(up)};
    return slope.x * way.x + slope.y * way.y;
  };
  // Its slope is 0 at both ends, so squares join without a crease. At a whole place the corner's
  // height is 0, and the result is 0.5.
  auto smooth = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
  const float x = smooth(inside.x), y = smooth(inside.y);
  const float low = std::lerp(height(0, 0), height(1, 0), x);
  const float high = std::lerp(height(0, 1), height(1, 1), x);
  return std::clamp(0.5f + std::lerp(low, high, y) * 0.707f, 0.f, 1.f);
}

void FillSecure(std::span<uint8_t> bytes) {
  if (RAND_bytes(bytes.data(), int(bytes.size())) != 1)
    throw std::runtime_error("the system gives no random bytes");
}
