#pragma once
#include <algorithm>
#include <cmath>

#include "engine/vector.h"

// A rectangle; x and y name its lower left corner, y goes up.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  static Rect Between(Vec2 low, Vec2 high) {
    return {low.x, low.y, high.x - low.x, high.y - low.y};
  }
  Vec2 Min() const { return {x, y}; }
  Vec2 Max() const { return {x + width, y + height}; }
  Vec2 Center() const { return {x + width / 2, y + height / 2}; }
  Vec2 Size() const { return {width, height}; }
  Vec2 At(Vec2 fraction) const { return {x + width * fraction.x, y + height * fraction.y}; }
  bool Contains(Vec2 p) const {
    return p.x >= x && p.y >= y && p.x <= x + width && p.y <= y + height;
  }
  // The common part; without one its size is 0.
  Rect Intersection(const Rect& other) const {
    Vec2 low{std::max(x, other.x), std::max(y, other.y)};
    return {low.x, low.y, std::max(0.f, std::min(x + width, other.x + other.width) - low.x),
            std::max(0.f, std::min(y + height, other.y + other.height) - low.y)};
  }
  bool Overlaps(const Rect& other) const {  // touching does not count
    return x < other.x + other.width && other.x < x + width && y < other.y + other.height &&
           other.y < y + height;
  }
  bool operator==(const Rect&) const = default;
};

// Moves, turns and scales points: (1, 0) goes to origin + x, (0, 1) to origin + y.
struct Affine {
  Vec2 x{1, 0}, y{0, 1}, origin;

  static Affine Place(Vec2 origin, float degrees = 0, Vec2 scale = {1, 1}) {
    if (degrees == 0) return {{scale.x, 0}, {0, scale.y}, origin};
    float angle = degrees * 0.017453292f, c = std::cos(angle), s = std::sin(angle);
    return {{c * scale.x, s * scale.x}, {-s * scale.y, c * scale.y}, origin};
  }
  Vec2 operator()(Vec2 p) const { return origin + x * p.x + y * p.y; }
  // First the inner placement, then this one. The axes stay exact far from the origin, or texts
  // there would end between pixels.
  Affine operator*(const Affine& inner) const {
    return {x * inner.x.x + y * inner.x.y, x * inner.y.x + y * inner.y.y, (*this)(inner.origin)};
  }
  Affine Inverse() const {
    float area = x.x * y.y - x.y * y.x, k = area == 0 ? 0 : 1 / area;
    Affine inverse{{y.y * k, -x.y * k}, {-y.x * k, x.x * k}, {}};
    inverse.origin = -inverse(origin);
    return inverse;
  }
  Rect BoxAround(const Rect& box) const {  // upright, around the placed box
    Vec2 center = (*this)(box.Center());
    Vec2 reach{std::abs(x.x * box.width) + std::abs(y.x * box.height),
               std::abs(x.y * box.width) + std::abs(y.y * box.height)};
    return {center.x - reach.x / 2, center.y - reach.y / 2, reach.x, reach.y};
  }
  bool IsUpright() const { return x.y == 0 && y.x == 0; }
  bool operator==(const Affine&) const = default;
};

// One pixel, or the colour of a corner, as the graphics card takes it.
struct Pixel {
  uint8_t r = 255, g = 255, b = 255, a = 255;

  Pixel() = default;
  constexpr Pixel(uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) : r(r), g(g), b(b), a(a) {}
  Pixel(const Color& c) : r(Byte(c.r)), g(Byte(c.g)), b(Byte(c.b)), a(Byte(c.a)) {}
  bool operator==(const Pixel&) const = default;

 private:
  static uint8_t Byte(float channel) {
    return channel > 0 ? uint8_t(std::min(channel, 1.f) * 255 + 0.5f) : 0;
  }
};
