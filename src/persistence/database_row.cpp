/*
 * Finds a cell by its column's name and converts it to the type asked for. Each conversion tries
 * the kinds of value it can use and returns nothing for others, so callers have to expect an empty
 * result.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "persistence/database.h"

namespace {

// Rounds the digits of a DECIMAL without a detour through floating point.
std::optional<int64_t> RoundHalfEven(std::string_view digits) {
  // Taken from the text, since the whole part of -0.7 is 0 and has lost its sign; the result is
  // -1.
  const bool negative = digits.starts_with('-');
  const size_t point = std::min(digits.find('.'), digits.size());
  int64_t whole = 0;
  if (std::from_chars(digits.data(), digits.data() + point, whole).ec != std::errc()) return {};

  const auto fraction = digits.substr(std::min(point + 1, digits.size()));
  const auto last = fraction.find_last_not_of('0');
  // No fraction, or only zeros, ends here before its first digit is read.
  if (last == fraction.npos || fraction[0] < '5') return whole;
  // Exactly half only if nothing but zeros follows the 5: 2.50 becomes 2, 3.5 becomes 4 and 2.51
  // becomes 3.
  const bool half = fraction[0] == '5' && last == 0;
  if (half && whole % 2 == 0) return whole;
  if (whole == (negative ? INT64_MIN : INT64_MAX)) return {};
  return negative ? whole - 1 : whole + 1;
}

}  // namespace

// A column that isn't in the result counts as null too.
bool DatabaseRow::IsNull(std::string_view column) const {
  const Cell* cell = Find(column);
  return !cell || std::holds_alternative<std::monostate>(*cell);
}

const DatabaseRow::Cell* DatabaseRow::Find(std::string_view column) const {
  const auto found = std::find(columns->begin(), columns->end(), column);
  return found == columns->end() ? nullptr : &cells[size_t(found - columns->begin())];
}

std::optional<int64_t> DatabaseRow::ToInteger(const Cell& cell) {
  if (auto* number = std::get_if<int64_t>(&cell)) return *number;
  if (auto* decimal = std::get_if<Decimal>(&cell)) return RoundHalfEven(decimal->digits);
  if (auto* real = std::get_if<double>(&cell)) {
    const double rounded = std::nearbyint(*real);  // the default rounding: half to even
    // The upper bound is excluded because 2^63 no longer fits. NaN fails both comparisons.
    if (rounded >= -0x1p63 && rounded < 0x1p63) return int64_t(rounded);
  }
  return {};
}

std::optional<double> DatabaseRow::ToReal(const Cell& cell) {
  if (auto* real = std::get_if<double>(&cell)) return *real;
  if (auto* number = std::get_if<int64_t>(&cell)) return double(*number);
  if (auto* decimal = std::get_if<Decimal>(&cell)) {
    const std::string& digits = decimal->digits;
    double value = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return value;
  }
  return {};
}

std::optional<std::chrono::local_seconds> DatabaseRow::ToTime(const Cell& cell) {
  using namespace std::chrono;
  auto* text = std::get_if<std::string>(&cell);
  int y = 0, hour = 0, minute = 0, second = 0;
  unsigned m = 0, d = 0;
  // Three fields are enough: a date without a time means midnight.
  if (!text ||
      std::sscanf(text->c_str(), "%d-%u-%u %d:%d:%d", &y, &m, &d, &hour, &minute, &second) < 3)
    return {};
  const auto date = year{y} / month{m} / day{d};
  if (!date.ok()) return {};  // 0000-00-00 stands for "no date" in old tables
  return local_days{date} + hours{hour} + minutes{minute} + seconds{second};
}
