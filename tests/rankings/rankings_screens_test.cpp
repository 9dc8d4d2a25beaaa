/*
 * Checks the battle points bar, its panel and the hall of fame as a player sees them. The test
 * plays the server's part: it sends messages to the client or answers its questions with handlers
 * of its own, then clicks and reads what the screen shows.
 */
#include "client/harbour.h"
#include "engine/ui/dropdown.h"
#include "protocol/ranking_messages.h"

namespace {

class RankingsScreensTest : public testing::Test, protected Harbour {
 protected:
  RankingsScreensTest() { EnterWorld(); }

  // The first row that a list shows.
  std::string FirstOf(const std::string& list, const std::string& part) {
    // Rows can exist but be hidden, so the first active one counts.
    for (Object* row : Element(list).FindBelow("Content")->Children())
      if (row->IsActive()) return row->FindBelow(part)->Get<Text>()->GetText();
    return "";
  }
};

TEST_F(RankingsScreensTest, BarAndPanelShowTheWayToTheNextRank) {
  const struct {
    int64_t points;
    int rank;
    const char *bar, *name;
    float share;
  } cases[] = {{0, 0, "BP: 0 / 1", "MY BATTLE POINTS", 0},
               {100, 2, "BP: 100 / 300", "(02) Lost Drifter", 1 / 3.f},
               {1'600'000, 61, "BP: 1,600,000 (MAX)", "(61) Sea Legend", 1}};
  Click("BattlePointsBtn");
  for (const auto& c : cases) {
    Say(BattlePointsUpdateMessage{c.points, c.rank});
    StepFor(0.1);
    EXPECT_EQ(TextOf("bptxt"), c.bar);
    // A full bar is 292 wide and shows the points over the next limit, not the progress within the
    // rank: 100 of 300 fills a third, although rank 2 has just begun.
    EXPECT_FLOAT_EQ(Element("bpimage").Get<RectTransform>()->Size().x, 292 * c.share);
    EXPECT_EQ(TextOf(*Element("BattlePointsPanel").FindBelow("RankText")), c.name);
  }
  StopServer();
  StepFor(0.2);
  EXPECT_EQ(TextOf("bptxt"), "BP: 0 / 100");  // nothing is left for the next player
}

TEST_F(RankingsScreensTest, TheLastChosenListAppears) {
  int asked = 0;
  {
    WorldScope scope(server);
    net.Handle<HallOfFameRequestMessage>([&](Connection& from, HallOfFameRequestMessage& request) {
      ++asked;
      from.Send(HallOfFameResponseMessage{
          .topEntries = {{{1, Concat("Best at ", request.filterIndex)}}}, .myRank = 1});
    });
  }
  Click("trophy");
  // The choices come 0.3 seconds apart, sooner than the client asks again. By the end it has asked
  // twice, the last time for list 4, so quick changes do not cost a question each.
  for (int category : {2, 3, 4}) {
    Element("FilterDD").Get<Dropdown>()->SetValue(category);
    StepFor(0.3);
  }
  EXPECT_NE(FirstOf("TopArea", "NameText"), AsWritten("Best at 0"));
  Click("trophy");
  Click("trophy");
  StepFor(1);
  EXPECT_EQ(FirstOf("TopArea", "NameText"), AsWritten("Best at 4"));
  EXPECT_EQ(asked, 2);
}

TEST_F(RankingsScreensTest, AnswersMayComeAfterTheirWindowHasClosed) {
  for (const char* button : {"trophy", "BattlePointsBtn"}) {
    Click(button);
    Click(button);
  }
  Say(HallOfFameResponseMessage{});
  // The list arrives while the panel is closed and has to be there when it opens. Its entries
  // carry no names, so the row shows a question mark.
  Say(BattlePointsLeaderboardResponseMessage{{{{.rank = 1}, {.rank = 2}}}});
  EXPECT_FALSE(IsShown("HallOfFamePanel"));
  Click("BattlePointsBtn");
  EXPECT_EQ(FirstOf("BattlePointsPanel", "RankName"), AsWritten("(01) ?"));
}

TEST_F(RankingsScreensTest, FreePlacesAndTheFirstOfAllAreNamed) {
  {
    WorldScope scope(server);
    net.Handle<HallOfFameRequestMessage>([](Connection& from, HallOfFameRequestMessage&) {
      from.Send(HallOfFameResponseMessage{});
    });
  }
  Click("trophy");
  StepFor(0.3);
  EXPECT_EQ(FirstOf("TopArea", "NameText"), AsWritten("-"));

  Click("TabYR");
  Say(HallOfFameMyRankResponseMessage{
      .currentMedal = 18, .myRank = 1, .selfEntry = {1, "Anne", "", 500, 18}});
  // Nobody is ahead of the first, so the player's own entry and medal take that place.
  EXPECT_EQ(TextOf("YRAhead"), "Ahead of you\nYou are first one\n#1 Anne");
  EXPECT_TRUE(Element("YRAheadMedalImg").Get<Image>()->sprite);
}

}  // namespace
