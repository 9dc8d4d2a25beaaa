/*
 * Checks the log in the lookbook: how many lines it keeps, in which order, where its list stands
 * and in which language it speaks. Lines are logged by static calls and read from the rows of a
 * page after a short wait.
 */
#include "client/hud/lookbook_ui.h"

#include "../harbour.h"
#include "client/shell/localization_manager.h"
#include "engine/ui/scroll_view.h"

namespace {

class MessageLogTest : public testing::Test, protected Harbour {
 protected:
  // From the newest on.
  std::vector<std::string> Read(const char* page) {
    StepFor(0.1);
    std::vector<std::string> texts;
    for (Object* row : Element(page).FindBelow("Content")->Children())
      if (row->name == "Entry" && row->IsActiveSelf()) texts.push_back(row->Get<Text>()->GetText());
    return texts;
  }
};

TEST_F(MessageLogTest, KeepsTheNewestInThePlayersLanguage) {
  EnterWorld();
  // Of 205 lines the newest 200 stay, which are 206 - 200 = 6 up to 205. The empty one after them
  // must not take a row.
  for (int i = 1; i <= 205; ++i) LookbookUI::LogLoot(Concat("loot ", i));
  LookbookUI::LogLoot("");
  Click("lookbook");
  auto loot = Read("PanelLoot");
  ASSERT_EQ(loot.size(), 200u);
  EXPECT_EQ(loot.front(), "loot 205");
  EXPECT_EQ(loot.back(), "loot 6");

  Click("TabLoot");
  StepFor(0.1);
  auto& list = *Element("PanelLoot").Get<ScrollView>();
  // 0 is the end with the oldest lines, 1 the top.
  list.SetPosition(0);
  StepFor(0.1);
  EXPECT_EQ(list.Position(), 0);
  for (int press = 0; press < 2; ++press) Click("lookbook");
  LookbookUI::LogLoot("loot 206");
  StepFor(0.1);
  EXPECT_EQ(list.Position(), 1);

  // "Damage" is a word the game could translate. Marked as written it must stay, while the
  // sentence around it changes.
  LookbookUI::LogAnnouncement("You have been sunk by " + AsWritten("Damage") + "!");
  LocalizationManager::EnsureExists().SetLanguage("de", false);
  const std::string sunk = Read("PanelAnnouncements").front();
  EXPECT_NE(sunk.find("Damage"), sunk.npos);
  EXPECT_EQ(sunk.find("You have"), sunk.npos);
}

}  // namespace
