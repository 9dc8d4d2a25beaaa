#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

#include "client/shell/translations.h"
#include "engine/component.h"

class Text;

// Shows the player the game in his language. All code and all scenes speak English: code passes
// what it shows through T, and labels of scenes are translated where they stand. Names of players
// and what they write stay as they are. A headless world speaks English only.
class LocalizationManager : public Component {
 public:
  static std::string T(std::string_view text);
  static std::string TLines(std::string_view text);  // keeps line breaks
  // Puts an English text on a label, which then follows when the player changes the language. The
  // same one once more costs a comparison.
  static void Show(Text& label, std::string_view text);
  static void RefreshOpenUi();

  static LocalizationManager& EnsureExists();

  const std::string& CurrentLanguage() const { return currentLanguage; }
  void SetLanguage(std::string_view code, bool save);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  // What stands behind the text of a label.
  struct Label {
    std::string source, shown;
  };

  void ApplyToOpenUi();
  void Apply(Text& text, Label& label);
  void ScrubOldLabels();
  Routine RefreshNewScene();

  Translations translations;
  std::string currentLanguage;
  std::unordered_map<uint32_t, Label> labels;  // by object id
  double nextScrub = 0;
};
