/*
 * Small types that are passed and returned by value, with arithmetic that works on each component
 * by itself. The compound operators are built on the binary ones, so each rule stands in one
 * place. Vec3 and Bounds take flat input by setting z to 0, and Bounds keeps a centre and half
 * sizes so that its tests need just one distance per axis.
 */
#pragma once
#include <cmath>
#include <cstdint>

// Points, cells, colours and boxes: plain values without behaviour of their own.

struct Vec2 {
  float x = 0, y = 0;

  friend Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
  friend Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
  friend Vec2 operator-(Vec2 a) { return {-a.x, -a.y}; }
  friend Vec2 operator*(Vec2 a, float k) { return {a.x * k, a.y * k}; }
  friend Vec2 operator*(float k, Vec2 a) { return a * k; }
  friend Vec2 operator/(Vec2 a, float k) { return {a.x / k, a.y / k}; }
  Vec2& operator+=(Vec2 b) { return *this = *this + b; }
  Vec2& operator-=(Vec2 b) { return *this = *this - b; }
  Vec2& operator*=(float k) { return *this = *this * k; }
  // Exact comparison: results that differ by a rounding error are not equal.
  bool operator==(const Vec2&) const = default;

  // Enough for comparing lengths, without the square root.
  float SquaredLength() const { return x * x + y * y; }
  float Length() const { return std::sqrt(SquaredLength()); }
};

struct Vec3 {
  float x = 0, y = 0, z = 0;

  Vec3() = default;
  constexpr Vec3(float x, float y, float z = 0) : x(x), y(y), z(z) {}
  // Explicit, so that a flat point never gains a z unnoticed.
  explicit constexpr Vec3(Vec2 v, float z = 0) : x(v.x), y(v.y), z(z) {}
  friend Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend Vec3 operator*(Vec3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }
  Vec3& operator+=(Vec3 b) { return *this = *this + b; }
  bool operator==(const Vec3&) const = default;

  Vec2 XY() const { return {x, y}; }
  float Length() const { return std::sqrt(x * x + y * y + z * z); }
};

inline float Distance(Vec2 a, Vec2 b) { return (a - b).Length(); }
// `t` is not limited: from 2 to 6, 0.25 gives 3 and 1.5 gives 8.
inline Vec2 Lerp(Vec2 a, Vec2 b, float t) { return a + (b - a) * t; }

// A cell of the sea grid.
struct Cell {
  int32_t x = 0, y = 0, z = 0;

  friend Cell operator+(Cell a, Cell b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend Cell operator-(Cell a, Cell b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  bool operator==(const Cell&) const = default;
};

// Channels from 0 to 1; a tint may exceed 1 and is clamped only when it is drawn.
struct Color {
  // The default is opaque white, which leaves another colour unchanged when multiplied.
  float r = 1, g = 1, b = 1, a = 1;

  friend Color operator*(Color x, Color y) { return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a}; }
  bool operator==(const Color&) const = default;
};

// An axis-aligned box in the world. Touching counts as inside.
struct Bounds {
  Vec3 center, halfSize;

  // `low` must not exceed `high` on either axis, or a half size turns negative and Contains
  // refuses every point. From (0, 0) to (4, 2) the centre is (2, 1) and the half size (2, 1, 0),
  // so only points at z 0 are inside.
  static Bounds Between(Vec2 low, Vec2 high) {
    return {Vec3((low + high) * 0.5f), Vec3((high - low) * 0.5f)};
  }
  Vec3 Min() const { return center - halfSize; }
  Vec3 Max() const { return center + halfSize; }
  bool Contains(Vec3 p) const {
    return std::abs(p.x - center.x) <= halfSize.x && std::abs(p.y - center.y) <= halfSize.y &&
           std::abs(p.z - center.z) <= halfSize.z;
  }
  bool Intersects(const Bounds& other) const {
    // Boxes meet when their centres are no further apart on each axis than both half sizes
    // together: halves of 2 and 1 reach a distance of 3.
    Vec3 d = other.center - center, reach = halfSize + other.halfSize;
    return std::abs(d.x) <= reach.x && std::abs(d.y) <= reach.y && std::abs(d.z) <= reach.z;
  }
  bool operator==(const Bounds&) const = default;
};
