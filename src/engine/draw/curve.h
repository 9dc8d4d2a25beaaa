#pragma once
#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engine/vector.h"

inline float Lerp(float a, float b, float t) { return a + (b - a) * t; }
inline Color Lerp(const Color& a, const Color& b, float t) {
  return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

// A value that changes on the way from 0 to 1, along a line or over a life: {{0, thick}, {1, thin}}
// names it at some places, between which it changes evenly. One value alone holds everywhere.
template <class T>
class Curve {
 public:
  struct Point {
    float at;
    T value;
  };
  Curve(const T& even) : points{{0, even}}, count(1) {}
  Curve(std::initializer_list<Point> given) : count(std::min(given.size(), kMost)) {
    std::copy_n(given.begin(), count, points);
  }

  T operator()(float at) const {
    if (at <= points[0].at) return points[0].value;
    for (size_t i = 1; i < count; ++i) {
      const Point &low = points[i - 1], &high = points[i];
      if (at < high.at) return Lerp(low.value, high.value, (at - low.at) / (high.at - low.at));
    }
    return points[count - 1].value;
  }

 private:
  static constexpr size_t kMost = 6;
  Point points[kMost];
  size_t count;
};
