/*
 * Checks how texts are translated with language files that the fixture writes to a temporary
 * assets folder. Most tests use Translations directly: Load() picks a language, and Translate() or
 * TranslateLines() then turns a text into it, whatever known language the text is in. The last
 * test goes through LocalizationManager and a label in a running world.
 */
#include "client/shell/localization_manager.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/log.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/world.h"

namespace {

class TranslationsTest : public testing::Test {
 protected:
  // The folder is a member with an initializer, so it is set before this body runs, although it is
  // declared last.
  TranslationsTest() {
    SetAssetsFolder(folder);
    // Each odd line stands for a rule: the first of two entries for Shop wins, a carriage return
    // isn't part of the translation, spaces in a key are evened out, and a written \n becomes a
    // line break.
    Write("de",
          "# Kommentar\tnichts\r\n"
          "Shop\tLaden\r\n"
          "Shop\tKaufhaus\n"
          "\tohne Text\n"
          "ohne Tab\n"
          "Gold\tGold\n"
          "  Two   words \tzwei\\nZeilen\n"
          "You have sunk\tVersenkt:\n"
          "{0} has sunk {1}!\t{1} wurde von {0} versenkt!\n"
          "for\tfür\n"
          "Pirates\tPiraten\n"
          "Boarding\tEntern\n"
          "Boarding protection\tEnterschutz\n");
    Write("it", "Shop\tNegozio\ngold\tGold\n");
  }
  ~TranslationsTest() override {
    // The assets folder is taken back before the directory it points to disappears.
    SetAssetsFolder({});
    std::filesystem::remove_all(folder);
  }
  void Write(const std::string& language, const char* text) {
    std::filesystem::create_directories(folder / "resources/Localization");
    std::ofstream(folder / "resources/Localization" / (language + ".txt")) << text;
  }

  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("tidewake-translations" + std::to_string(getpid()));
};

TEST_F(TranslationsTest, FollowsTheLanguageFiles) {
  const struct {
    const char *language, *text, *expected;
  } cases[] = {
      {"de", "Shop", "Laden"},
      {"de", " Two\nwords ", "zwei\nZeilen"},
      {"de", "You have sunk  Fortuna for  5 gold", "Versenkt:  Fortuna für  5 gold"},
      {"de", "+8 Boarding protection", "+8 Enterschutz"},
      {"de", "Unknown   text", "Unknown   text"},
      {"de", "Negozio", "Laden"},  // what stands there in another language
      {"it", "Laden", "Negozio"},
      {"en", "Laden", "Shop"},
      {"en", "Gold", "Gold"},  // an English text, although Italian writes another one like this
      {"en", "Dyqan", "Shop"},
      {"en", "  Two \n words ", "Two words"},
  };
  // One object serves all cases, so an answer kept from the language before would show up after
  // the next Load().
  Translations translations;
  for (auto& [language, text, expected] : cases) {
    translations.Load(language);
    EXPECT_EQ(translations.Translate(text), expected) << language;
    // The second call must give the same answer, whether it is worked out again or remembered.
    EXPECT_EQ(translations.Translate(text), expected) << language << ", asked again";
  }
  translations.Load("de");
  EXPECT_EQ(translations.TranslateLines("Shop\nPirates"), "Laden\nPiraten");
}

TEST_F(TranslationsTest, WhatPlayersWroteStaysInEverySentence) {
  // AsWritten() marks a text as a player's own. One name equals a known key and the other looks
  // like a placeholder, and neither may be translated or filled in.
  const std::string shop = AsWritten("Shop"), place = AsWritten("{0}");
  const std::pair<std::string, std::string> cases[] = {
      {shop, shop},
      {Concat("You have sunk ", shop, " for 5 gold"), Concat("Versenkt: ", shop, " für 5 gold")},
      {Concat(place, " has  sunk ", shop, "!"), Concat(shop, " wurde von ", place, " versenkt!")},
      {Concat("Shop\n", AsWritten("Shop\nShop"), "\nShop"),
       Concat("Laden\n", AsWritten("Shop\nShop"), "\nLaden")},
      {"Wait {0} for", "Wait {0} für"},
  };
  Translations translations;
  translations.Load("de");
  for (auto& [text, expected] : cases) EXPECT_EQ(translations.TranslateLines(text), expected);
}

TEST_F(TranslationsTest, UnknownLanguagesAreEnglish) {
  EXPECT_EQ(Translations::NormalizeLanguageCode(" DE "), "de");
  EXPECT_EQ(Translations::NormalizeLanguageCode("sq"), "en");
  // Has to exist before Load() in order to catch its message.
  LogCapture log;
  Translations translations;
  translations.Load("es");  // whose file is missing
  EXPECT_TRUE(log.Contains("Missing language file: Resources/Localization/es.txt"));
  EXPECT_EQ(translations.Translate("Shop"), "Shop");
}

TEST_F(TranslationsTest, OldLabelsFollowTheLanguage) {
  World world(WorldSetup{.headless = false});
  WorldScope scope(world);
  auto& manager = LocalizationManager::EnsureExists();
  auto& label = world.Create("Crew").Add<Text>();
  // A label with an old wording, which the test never hands to the manager; the manager has to
  // find it by itself.
  label.SetText("Pirate  Dem: 5");
  manager.SetLanguage("de", false);
  // Gives the manager 20 * 0.02 = 0.4 seconds to find the label. The change back to English below
  // gets no step, so SetLanguage() must update known labels itself.
  for (int i = 0; i < 20; ++i) world.Step(0.02);
  EXPECT_EQ(label.GetText(), "Piraten: 5");
  manager.SetLanguage("en", false);
  EXPECT_EQ(label.GetText(), "Pirates: 5");
}

}  // namespace
