#pragma once
#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>

// Text is UTF-8 everywhere. Nothing here depends on the system's language.

// Takes the first character off `rest`; a broken byte counts as one character U+FFFD.
char32_t TakeCharacter(std::string_view& rest);

// Length limits count UTF-16 units: a character beyond U+FFFF counts two.
size_t Utf16Length(std::string_view text);

// The longest beginning of at most `maxUnits` UTF-16 units that splits no character.
std::string_view CutToUtf16Length(std::string_view text, size_t maxUnits);

// "Ignoring case" folds A to Z only.
bool EqualsIgnoreCase(std::string_view a, std::string_view b);
bool StartsWithIgnoreCase(std::string_view text, std::string_view start);
bool ContainsIgnoreCase(std::string_view text, std::string_view part);
int CompareIgnoreCase(std::string_view a, std::string_view b);  // below 0, 0 or above 0

// For maps and sets whose keys ignore case; they can be asked with a string_view:
// std::map<std::string, T, IgnoreCaseLess>
struct IgnoreCaseLess {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    return CompareIgnoreCase(a, b) < 0;
  }
};

// Without the Unicode white space at both ends.
std::string_view Trim(std::string_view text);
inline bool IsBlank(std::string_view text) { return Trim(text).empty(); }

// Trimmed, and every run of white space inside is one blank.
std::string SingleSpaced(std::string_view text);

std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);

// Compatibility form for displayed names: "Ｋing" becomes "King". Broken UTF-8 returns unchanged.
std::string Nfkc(std::string_view text);

// What a player wrote (a name, a guild's tag, a line of chat), marked for its way into a sentence:
//   "You have sunk " + AsWritten(victim) + "!"
// It is shown as it stands and never translated, also when the server made the sentence. The marks
// are characters that take no place on the screen.
std::string AsWritten(std::string_view text);
std::string WithoutMarks(std::string_view text);
inline constexpr std::string_view writtenBegins = "\u2068", writtenEnds = "\u2069";

// One piece of a text that is put together: text, a character, a number, or a bool as True/False.
class TextPart {
 public:
  TextPart(std::string_view text) : text(text) {}
  TextPart(const std::string& text) : text(text) {}
  TextPart(const char* text) : text(text) {}
  TextPart(char character) : text(buffer, 1) { buffer[0] = character; }
  TextPart(bool value) : text(value ? "True" : "False") {}
  TextPart(int value) : TextPart(static_cast<long long>(value)) {}
  TextPart(long value) : TextPart(static_cast<long long>(value)) {}
  TextPart(long long value);
  TextPart(unsigned value) : TextPart(static_cast<unsigned long long>(value)) {}
  TextPart(unsigned long value) : TextPart(static_cast<unsigned long long>(value)) {}
  TextPart(unsigned long long value);
  TextPart(float value);
  TextPart(double value);
  TextPart(const void*) = delete;      // would pass as a bool
  TextPart(const TextPart&) = delete;  // the text may stand in the part's own buffer

  const std::string_view& Get() const { return text; }

 private:
  char buffer[32];
  std::string_view text;
};

std::string JoinParts(std::initializer_list<TextPart> parts);
std::string FillPlaces(std::string_view pattern, std::initializer_list<TextPart> parts);

// Concat("player ", id, " left") puts any number of parts together.
template <class... Parts>
std::string Concat(const Parts&... parts) {
  return JoinParts({TextPart(parts)...});
}

// Format("frame#{0} of {1}", a, b) fills numbered places; other braces stay as they are.
template <class... Parts>
std::string Format(std::string_view pattern, const Parts&... parts) {
  return FillPlaces(pattern, {TextPart(parts)...});
}
