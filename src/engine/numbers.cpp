/*
 * Rounds, parses and formats numbers and colours without regard to the locale's separators. The
 * parsers return an empty optional for text they cannot use up entirely, and FormatAtMost builds
 * on the rounding of FormatFixed.
 */
#include "engine/numbers.h"

#include <charconv>
#include <cmath>

#include "engine/text.h"

// In the default rounding mode halves go to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
float NearestWhole(float value) { return std::nearbyint(value); }
double NearestWhole(double value) { return std::nearbyint(value); }

template <class T>
std::optional<T> ParseNumber(std::string_view text) {
  text = Trim(text);
  // from_chars accepts no plus sign, so one is cut off. "+-5" keeps its plus and therefore fails.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T value;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // Stopping early is a failure too: "12a" is not 12.
  if (error != std::errc() || end != text.data() + text.size()) return {};
  if constexpr (std::floating_point<T>) {
    // from_chars reads "inf" and "nan" as valid floating-point values.
    if (!std::isfinite(value)) return {};
  }
  return value;
}
// The template's body is visible only here, so each supported type needs its line.
template std::optional<int> ParseNumber(std::string_view);
template std::optional<unsigned> ParseNumber(std::string_view);
template std::optional<int64_t> ParseNumber(std::string_view);
template std::optional<uint64_t> ParseNumber(std::string_view);
template std::optional<float> ParseNumber(std::string_view);
template std::optional<double> ParseNumber(std::string_view);

std::string FormatGrouped(int64_t value) {
  std::string text = std::to_string(value);
  int first = value < 0 ? 1 : 0;
  // 1234567 gets commas at 4 and then 1. For -123 the start is 1, which is not beyond the sign, so
  // no comma follows the minus.
  for (int at = int(text.size()) - 3; at > first; at -= 3) text.insert(at, 1, ',');
  return text;
}

std::string FormatFixed(double value, int decimals) {
  double scale = std::pow(10.0, decimals);
  // Players expect 2.25 to read 2.3; a half would otherwise go wherever its binary form leans.
  double rounded = std::round(value * scale) / scale + 0.0;  // + 0.0 makes -0 a plain 0
  // Scaling a huge value can overflow to infinity; it is then printed without the decimal
  // rounding.
  if (!std::isfinite(rounded)) rounded = value;
  char buffer[400];
  auto end = std::to_chars(buffer, std::end(buffer), rounded, std::chars_format::fixed, decimals);
  return {buffer, end.ptr};
}

std::string FormatAtMost(double value, int decimals) {
  std::string text = FormatFixed(value, decimals);
  // Without a point the zeros are part of the whole number: 100 must not become 1.
  if (text.find('.') == std::string::npos) return text;
  text.resize(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

std::string FormatPadded(int64_t value, int minDigits) {
  std::string text = std::to_string(value);
  size_t sign = value < 0 ? 1 : 0, digits = text.size() - sign;
  // The sign is not counted as a digit, so -7 with two digits becomes -07.
  if (digits < size_t(minDigits)) text.insert(sign, minDigits - digits, '0');
  return text;
}

std::optional<Color> ParseHexColor(std::string_view text) {
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return {};
  uint32_t value = 0;
  const char* last = text.data() + text.size();
  if (std::from_chars(text.data() + 1, last, value, 16).ptr != last) return {};
  // Six digits mean full opacity: "#FF8000" becomes FF8000FF, with red in the top byte.
  if (text.size() == 7) value = value << 8 | 0xff;
  auto channel = [&](int shift) { return float(value >> shift & 0xff) / 255; };
  return Color{channel(24), channel(16), channel(8), channel(0)};
}
