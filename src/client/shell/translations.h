#pragma once
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Every text of the game in one of its languages. The key of a text is its English wording; English
// itself needs no file. A file Localization/<language>.txt has one "English text<TAB>translation"
// a line; lines with "#" are comments, "\n" and "\t" stand for a line feed and a tab.
//
// What players wrote (AsWritten) is left alone. The sentence around it has numbered places in the
// files: "You have sunk {0}!".
class Translations {
 public:
  static constexpr const char* languages[] = {"it", "de", "fr", "tr", "br", "pt", "pl", "es"};

  // "en" or one of the above; English for anything else.
  static std::string NormalizeLanguageCode(std::string_view code);

  // English pieces that are translated inside texts around names and numbers. None is replaced
  // within a longer word.
  static std::span<const char* const> Fragments();

  Translations();
  void Load(const std::string& language);

  // White space counts as single blanks. A text that already stands in one of the languages is
  // understood, too.
  const std::string& Translate(std::string_view text);
  std::string TranslateLines(std::string_view text);  // each line on its own

 private:
  using Texts = std::map<std::string, std::string, std::less<>>;
  static Texts ReadFile(const std::string& language);
  std::string Find(std::string_view text) const;
  std::string FindSentence(std::string_view text) const;  // with numbered places

  bool isEnglish = true;
  Texts translations;
  Texts aliases;  // from a translation of any language back to its English key
  std::vector<std::pair<std::string, std::string>> fragments;  // with their translation
  Texts answers;                                               // given lately
};
