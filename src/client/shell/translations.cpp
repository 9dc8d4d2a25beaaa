/*
 * Translates the game's texts by looking up their English wording in a file for the language. The
 * constructor reads the files of all languages to learn which wordings lead back to which key;
 * Load then picks one language. Translate answers from a cache or asks Find, which takes out what
 * players wrote, has FindSentence translate the rest and puts their words back. TranslateLines
 * does this line by line.
 */
#include "client/shell/translations.h"

#include <algorithm>
#include <charconv>
#include <functional>

#include "engine/log.h"
#include "engine/resources.h"
#include "engine/text.h"

namespace {
// The position given to isAllowed is one in the text as changed so far. An empty what would never
// end the loop.
void ReplaceAll(std::string& text, std::string_view what, std::string_view with, auto&& isAllowed) {
  for (size_t at = 0; (at = text.find(what, at)) != text.npos;) {
    if (isAllowed(at)) {
      text = Concat(text.substr(0, at), with, text.substr(at + what.size()));
      // Steps over what was inserted, so a replacement that contains the searched words, as
      // "PIRATES" contains "PIRATE", isn't replaced again.
      at += with.size();
    } else {
      ++at;
    }
  }
}

bool IsLetter(char c) {
  // Bytes above 127 belong to characters outside ASCII in UTF-8, such as "ë", and count as letters
  // so that a word isn't cut beside them.
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || uint8_t(c) > 127;
}

void ReplaceWords(std::string& text, const std::string& words, const std::string& translation) {
  ReplaceAll(text, words, translation, [&](size_t at) {
    const size_t end = at + words.size();
    // A match is refused where a letter meets a letter at either edge: "Board" is left alone in
    // "Boarding", but found in "Board 2". Words that begin or end with another sign may touch a
    // letter there.
    return !(at > 0 && IsLetter(text[at - 1]) && IsLetter(words.front())) &&
           !(end < text.size() && IsLetter(text[end]) && IsLetter(words.back()));
  });
}

// Wordings of old scenes.
constexpr std::pair<const char*, const char*> builtInAliases[] = {
    {"Dyqan", "Shop"},         {"Piratet", "Pirates"},    {"Piratët", "Pirates"},
    {"Pirate Dem", "Pirates"}, {"PIRATE", "PIRATES"},     {"Pajisje ekuipazhi", "Crew Equipment"},
    {"Ekuipazhi", "Crew"},     {"Municion", "Ammunition"}};

// What players wrote, with its marks, in the order of the places that it leaves in a text.
using Written = std::vector<std::string_view>;

// Replaces the marked pieces by numbered places, so two names in a text become {0} and {1} and one
// entry in the file serves all players. The pieces point into text, which has to outlive written.
std::string TakeOut(std::string_view text, Written& written) {
  std::string sentence;
  for (size_t begin; (begin = text.find(writtenBegins)) != text.npos;) {
    // Without a closing mark find gives npos, and the minimum makes the piece reach to the end of
    // the text.
    const size_t end = std::min(text.find(writtenEnds, begin), text.size() - writtenEnds.size());
    sentence += Concat(text.substr(0, begin), "{", written.size(), "}");
    written.push_back(text.substr(begin, end + writtenEnds.size() - begin));
    text.remove_prefix(end + writtenEnds.size());
  }
  return sentence += text;
}

// A translation may put the places in another order or repeat them. The pieces go straight into
// the result and aren't searched again, so a "{1}" that a player wrote stays as it is.
std::string PutBack(std::string_view sentence, const Written& written) {
  std::string text;
  for (size_t begin; (begin = sentence.find('{')) != sentence.npos;) {
    size_t place = written.size();
    const char* last = sentence.data() + sentence.size();
    const auto [end, error] = std::from_chars(sentence.data() + begin + 1, last, place);
    const bool isPlace =
        error == std::errc() && end < last && *end == '}' && place < written.size();
    // A brace that is no valid place is copied alone and the search goes on behind it: with two
    // pieces, "{7}" stays "{7}".
    const size_t next = isPlace ? size_t(end + 1 - sentence.data()) : begin + 1;
    text += isPlace ? Concat(sentence.substr(0, begin), written[place]) : sentence.substr(0, next);
    sentence.remove_prefix(next);
  }
  return text += sentence;
}

// Where the first line ends; a player's words are never torn.
size_t LineEnd(std::string_view text) {
  size_t end = text.find('\n');
  // A newline within a player's words is passed over by searching again from the closing mark. The
  // comparison also holds without a newline, as npos is greater than any position; an unclosed
  // mark gives npos and ends the loop.
  for (size_t begin = 0; (begin = text.find(writtenBegins, begin)) < end;) {
    begin = text.find(writtenEnds, begin);
    end = text.find('\n', std::min(begin, text.size()));
  }
  return end;
}

constexpr size_t mostAnswers = 4000;  // texts with numbers in them never end
}  // namespace

std::string Translations::NormalizeLanguageCode(std::string_view code) {
  const std::string language = ToLower(Trim(code));
  return std::ranges::count(languages, language) ? language : "en";
}

Translations::Texts Translations::ReadFile(const std::string& language) {
  Texts texts;
  const std::string file =
      ReadResource(ResourceKind::Text, "Localization/" + language).value_or("");
  for (size_t start = 0; start < file.size();) {
    const size_t end = std::min(file.find('\n', start), file.size());
    std::string_view line = std::string_view(file).substr(start, end - start);
    // Moved on before the line is judged, or a skipped line would be read for ever.
    start = end + 1;
    if (line.ends_with('\r')) line.remove_suffix(1);
    const size_t tab = line.find('\t');
    if (line.starts_with('#') || tab == line.npos) continue;
    // Spaces are reduced here as in FindSentence, or the two would not match. The first tab ends
    // the key; later ones belong to the translation.
    const std::string key = SingleSpaced(line.substr(0, tab));
    if (key.empty()) continue;
    std::string translation(line.substr(tab + 1));
    const auto anywhere = [](size_t) { return true; };
    // An entry is a single line, so its line breaks and tabs are written as a backslash and a
    // letter.
    ReplaceAll(translation, "\\n", "\n", anywhere);
    ReplaceAll(translation, "\\t", "\t", anywhere);
    texts.emplace(key, std::move(translation));
  }
  return texts;
}

Translations::Translations() {
  std::vector<Texts> files;
  for (const char* language : languages) files.push_back(ReadFile(language));
  const auto isKey = [&](const std::string& text) {
    return std::ranges::any_of(files, [&](const Texts& file) { return file.contains(text); });
  };
  for (const Texts& file : files)
    for (auto& [key, translation] : file)
      if (const std::string text = SingleSpaced(translation); !text.empty() && !isKey(text))
        aliases.emplace(text, key);
  for (auto [text, key] : builtInAliases) aliases.emplace(text, key);
}

void Translations::Load(const std::string& language) {
  isEnglish = language == "en";
  // The cached answers and the fragments are in the former language.
  answers.clear();
  fragments.clear();
  translations = isEnglish ? Texts() : ReadFile(language);
  if (!isEnglish && translations.empty())
    LogWarning("[Localization] Missing language file: Resources/Localization/", language, ".txt");
  for (const char* fragment : Fragments())
    if (auto found = translations.find(SingleSpaced(fragment)); found != translations.end())
      fragments.emplace_back(fragment, found->second);
  // "Boarding protection" before "Boarding", or half of it would stay English.
  std::ranges::stable_sort(fragments, std::greater(),
                           [](const auto& fragment) { return fragment.first.size(); });
}

std::string Translations::Find(std::string_view text) const {
  Written written;
  const std::string sentence = TakeOut(text, written);
  return PutBack(FindSentence(sentence), written);
}

std::string Translations::FindSentence(std::string_view text) const {
  std::string key = SingleSpaced(text);
  const auto alias = aliases.find(key);
  // From here on an old or foreign wording is treated as its English key, which is already the
  // answer in English.
  if (alias != aliases.end()) key = alias->second;
  if (isEnglish) return key;
  if (auto found = translations.find(key); found != translations.end()) return found->second;
  // No entry for the whole sentence, so its known fragments are translated one by one. Without an
  // alias this starts from the text as given, with its own spacing.
  std::string result(alias != aliases.end() ? key : text);
  for (auto& [fragment, translation] : fragments) ReplaceWords(result, fragment, translation);
  return result;
}

const std::string& Translations::Translate(std::string_view text) {
  if (auto found = answers.find(text); found != answers.end()) return found->second;
  // The whole cache is dropped when full. A returned reference may therefore end with a later
  // Translate or Load, so copy what is to be kept.
  if (answers.size() >= mostAnswers) answers.clear();
  return answers.emplace(text, Find(text)).first->second;
}

std::string Translations::TranslateLines(std::string_view text) {
  std::string result;
  // For "a\nb" the loop translates "a" and adds the newline, and the last line, "b", follows below
  // without one.
  for (size_t end; (end = LineEnd(text)) != text.npos; text.remove_prefix(end + 1))
    result += Translate(text.substr(0, end)) + '\n';
  return result += Translate(text);
}
