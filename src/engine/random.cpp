#include "engine/random.h"

#include <openssl/rand.h>

#include <stdexcept>

Random::Random() { FillSecure({reinterpret_cast<uint8_t*>(&state), sizeof state}); }

uint64_t Random::operator()() {  // SplitMix64
  uint64_t z = state += 0x9E3779B97F4A7C15;
  z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
  z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
  return z ^ (z >> 31);
}

float Random::Float(float low, float high) {
  double share = double((*this)() >> 32) / 0xFFFFFFFF;
  return float(low + (double(high) - low) * share);
}

int Random::Int(int low, int end) { return end > low ? IntIncluding(low, end - 1) : low; }

int Random::IntIncluding(int low, int high) {
  if (high <= low) return low;
  uint64_t count = uint64_t(int64_t(high) - low) + 1;
  return int(low + int64_t(((*this)() >> 32) * count >> 32));
}

Vec2 Random::InUnitCircle() {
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

void FillSecure(std::span<uint8_t> bytes) {
  if (RAND_bytes(bytes.data(), int(bytes.size())) != 1)
    throw std::runtime_error("the system gives no random bytes");
}
