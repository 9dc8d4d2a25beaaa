/*
 * Reads, compares, changes and builds UTF-8 text. The functions that go by character take them off
 * the front with TakeCharacter, which passes over at least one byte, so their loops end; the bytes
 * taken are the difference between the view before and after. Broken bytes can thus be copied as
 * they were. Comparing folds case byte by byte, while ToLower and ToUpper go through GLib. Concat
 * and Format from the header turn their arguments into TextParts and end in JoinParts and
 * FillPlaces.
 */
#include "engine/text.h"

#include <glib.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <utility>

namespace {
constexpr char Fold(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < 0x80; });
}

std::string_view LastCharacter(std::string_view text) {
  // `text` must not be empty. This steps back over at most three continuing bytes (10xxxxxx), as
  // no character has more than four bytes.
  size_t start = text.size() - 1;
  while (start > 0 && text.size() - start < 4 && (uint8_t(text[start]) & 0xC0) == 0x80) --start;
  return text.substr(start);
}

bool IsWhiteSpace(char32_t c) {
  return (c >= 0x09 && c <= 0x0D) || c == 0x20 || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

// Maps one character to one, so "ß" stays as it is in ToUpper.
std::string MapCharacters(std::string_view text, gunichar (*map)(gunichar)) {
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    std::string_view before = text;
    char32_t character = TakeCharacter(text);
    gunichar mapped = map(character);
    if (mapped == character) {  // keeps broken bytes as they are
      result += before.substr(0, before.size() - text.size());
    } else {
      char bytes[6];
      result.append(bytes, g_unichar_to_utf8(mapped, bytes));
    }
  }
  return result;
}

// Plain digits for the sizes that people read, the shortest form that reads back equal otherwise.
template <class T>
std::string_view WriteNumber(char (&buffer)[32], T value) {
  T size = std::abs(value);
  // 100000 is written so and not as 1e+05, while 0.00001 becomes 1e-05. NaN fails the comparisons
  // and takes the other way too.
  bool plain = size == 0 || (size >= T(1e-4) && size < T(1e15));
  auto end = plain ? std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed)
                   : std::to_chars(buffer, std::end(buffer), value);
  return {buffer, end.ptr};
}
}  // namespace

char32_t TakeCharacter(std::string_view& rest) {
  constexpr char32_t broken = 0xFFFD;
  uint8_t first = uint8_t(rest[0]);
  // Bytes 0x80 to 0xBF only continue a character, and 0xC0 and 0xC1 could only begin one that is
  // too long.
  size_t size = first < 0x80   ? 1
                : first < 0xC2 ? 0
                : first < 0xE0 ? 2
                : first < 0xF0 ? 3
                : first < 0xF5 ? 4
                               : 0;
  if (size == 0 || size > rest.size()) {
    rest.remove_prefix(1);
    return broken;
  }
  // Keeps the value bits of the first byte. For E2 82 AC that is 2, then 2 << 6 | 0x02 = 0x82,
  // then 0x82 << 6 | 0x2C = 0x20AC, the euro sign.
  char32_t character = size == 1 ? first : first & (0x7F >> size);
  for (size_t i = 1; i < size; ++i) {
    uint8_t next = uint8_t(rest[i]);
    if ((next & 0xC0) != 0x80) size = 0;
    character = character << 6 | (next & 0x3F);
  }
  bool tooLong = (size == 3 && character < 0x800) || (size == 4 && character < 0x10000);
  if (size == 0 || tooLong || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) {
    // Only one byte goes, so that a good character after a broken start survives: C3 41 gives
    // U+FFFD and then "A".
    rest.remove_prefix(1);
    return broken;
  }
  rest.remove_prefix(size);
  return character;
}

size_t Utf16Length(std::string_view text) {
  size_t units = 0;
  while (!text.empty()) units += TakeCharacter(text) > 0xFFFF ? 2 : 1;
  return units;
}

std::string_view CutToUtf16Length(std::string_view text, size_t maxUnits) {
  if (text.size() <= maxUnits) return text;  // no character has more units than bytes
  std::string_view rest = text;
  size_t units = 0, kept = 0;
  while (!rest.empty()) {
    units += TakeCharacter(rest) > 0xFFFF ? 2 : 1;
    // With maxUnits 2, "a😀b" reaches 1 and then 3 units, so only "a" is kept.
    if (units > maxUnits) break;
    kept = text.size() - rest.size();
  }
  return text.substr(0, kept);
}

bool EqualsIgnoreCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(),
                                            [](char x, char y) { return Fold(x) == Fold(y); });
}

bool StartsWithIgnoreCase(std::string_view text, std::string_view start) {
  return EqualsIgnoreCase(text.substr(0, start.size()), start);
}

bool ContainsIgnoreCase(std::string_view text, std::string_view part) {
  // Searching for nothing in an empty text would return its end, which looks like a miss.
  return part.empty() ||
         std::search(text.begin(), text.end(), part.begin(), part.end(),
                     [](char x, char y) { return Fold(x) == Fold(y); }) != text.end();
}

int CompareIgnoreCase(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
    // Unsigned bytes put everything beyond ASCII after it, whether or not char has a sign.
    int difference = uint8_t(Fold(a[i])) - uint8_t(Fold(b[i]));
    if (difference) return difference;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size() ? 1 : 0;
}

std::string_view Trim(std::string_view text) {
  while (!text.empty()) {
    std::string_view rest = text;
    if (!IsWhiteSpace(TakeCharacter(rest))) break;
    text = rest;
  }
  while (!text.empty()) {
    std::string_view last = LastCharacter(text), rest = last;
    // Something left over means that the bytes weren't one whole character, so they stay.
    if (!IsWhiteSpace(TakeCharacter(rest)) || !rest.empty()) break;
    text.remove_suffix(last.size());
  }
  return text;
}

std::string SingleSpaced(std::string_view text) {
  std::string result;
  bool isBetweenWords = false;
  while (!text.empty()) {
    const std::string_view before = text;
    if (IsWhiteSpace(TakeCharacter(text))) {
      // The blank is only remembered: it is written before the next word, so none stands at either
      // end.
      isBetweenWords = !result.empty();
      continue;
    }
    if (std::exchange(isBetweenWords, false)) result += ' ';
    result += before.substr(0, before.size() - text.size());
  }
  return result;
}

std::string ToLower(std::string_view text) { return MapCharacters(text, g_unichar_tolower); }
std::string ToUpper(std::string_view text) { return MapCharacters(text, g_unichar_toupper); }

std::string Nfkc(std::string_view text) {
  if (IsAscii(text)) return std::string(text);
  char* normalized = g_utf8_normalize(text.data(), gssize(text.size()), G_NORMALIZE_NFKC);
  // GLib gives null for text that isn't valid UTF-8.
  if (!normalized) return std::string(text);
  std::string result = normalized;
  g_free(normalized);
  return result;
}

std::string AsWritten(std::string_view text) {  // whose own marks must not end it early
  return Concat(writtenBegins, WithoutMarks(text), writtenEnds);
}

std::string WithoutMarks(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const std::string_view before = text;
    const char32_t character = TakeCharacter(text);
    if (character != U'\u2068' && character != U'\u2069')
      plain += before.substr(0, before.size() - text.size());
  }
  return plain;
}

TextPart::TextPart(long long value)
    : text(buffer, std::to_chars(buffer, std::end(buffer), value).ptr) {}
TextPart::TextPart(unsigned long long value)
    : text(buffer, std::to_chars(buffer, std::end(buffer), value).ptr) {}
TextPart::TextPart(float value) : text(WriteNumber(buffer, value)) {}
TextPart::TextPart(double value) : text(WriteNumber(buffer, value)) {}

std::string JoinParts(std::initializer_list<TextPart> parts) {
  size_t size = 0;
  for (auto& part : parts) size += part.Get().size();
  std::string result;
  result.reserve(size);
  for (auto& part : parts) result += part.Get();
  return result;
}

std::string FillPlaces(std::string_view pattern, std::initializer_list<TextPart> parts) {
  std::string result;
  while (!pattern.empty()) {
    size_t place = std::min(pattern.find('{'), pattern.size());
    result += pattern.substr(0, place);
    pattern.remove_prefix(place);
    // A place is "{", one character and "}". In Format("{0}{x}", 7) the 0 gives index 0 and the x
    // gives 72, which is no part, so "{x}" is kept. A character below "0" wraps round to a huge
    // index.
    size_t index =
        pattern.size() > 2 && pattern[2] == '}' ? size_t(pattern[1] - '0') : parts.size();
    if (index < parts.size()) {
      // What is put in isn't searched again, so a part that contains "{0}" keeps it.
      result += parts.begin()[index].Get();
      pattern.remove_prefix(3);
    } else if (!pattern.empty()) {
      result += '{';
      pattern.remove_prefix(1);
    }
  }
  return result;
}
