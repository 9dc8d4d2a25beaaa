#pragma once
#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/vector.h"

// Rounding, limits, parsing and number formats. None of them depends on the system's language.

// Cuts the fraction off. What the target cannot hold becomes its nearest limit, NaN becomes 0.
template <std::integral To, std::floating_point From>
constexpr To ToInteger(From value) {
  using Limits = std::numeric_limits<To>;
  constexpr From beyond = From(Limits::max() / 2 + 1) * 2;  // a power of two, so it is exact
  if (value != value) return 0;
  if (value >= beyond) return Limits::max();
  if (value <= From(Limits::min())) return Limits::min();
  return To(value);
}

// The nearest whole number, a half goes to the even neighbour. Percentages are products of floats,
// rounded at once: RoundHalfEven(5000 * 1.1f). For values beyond int: RoundHalfEven<int64_t>(x).
float NearestWhole(float value);
double NearestWhole(double value);
template <std::integral To = int, std::floating_point From>
To RoundHalfEven(From value) {
  return ToInteger<To>(NearestWhole(value));
}

// A balance never wraps around: it stays at its type's limit.
template <std::integral T, std::integral U>
constexpr T AddSaturated(T balance, U change) {
  T sum;
  if (!__builtin_add_overflow(balance, change, &sum)) return sum;
  return std::cmp_less(change, 0) ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
}

// The whole text must be one finite number that T can hold; white space around it and a leading
// '+' are allowed. For int, unsigned, int64_t, uint64_t, float and double.
template <class T>
std::optional<T> ParseNumber(std::string_view text);

std::optional<Color> ParseHexColor(std::string_view text);  // "#RRGGBB" or "#RRGGBBAA"

std::string FormatGrouped(int64_t value);                // 1,234,567
std::string FormatFixed(double value, int decimals);     // 2.50
std::string FormatAtMost(double value, int decimals);    // 2.5, and 6 without a point
std::string FormatPadded(int64_t value, int minDigits);  // 07
