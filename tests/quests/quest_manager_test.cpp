/*
 * Checks the table of quests and the loading of a player's progress. QuestTable lays the quests of
 * the levels and the daily ones out in a single row, and that index is what QuestManager's methods
 * take. The tests look at the finished row, at the defaults filled into an incomplete table, and
 * at how Apply treats saved progress that is damaged or out of date.
 */
#include "quests/quest_manager.h"
#include "persistence/player_save.h"

#include "engine/clock.h"
#include "world/sea_test.h"

TEST(QuestTable, PutsAllQuestsInOneRow) {
  const QuestTable own;
  ASSERT_EQ(own.Quests().size(), 43);
  // Level 1 takes rows 0 to 5 with its trial last, and level 2 ends with its trial in row 9. The
  // last level has no trial, so the daily quests follow directly after row 40.
  for (auto [index, id, map] : {std::tuple(0, "quest_1_1", "1-2"),
                                {2, "quest_1_3", "1-1"},
                                {5, "quest_1_test", "1-2"},
                                {8, "quest_2_3", "2-1"},
                                {9, "quest_2_test", "2-2"},
                                {40, "quest_10_3", "10-1"},
                                {41, "daily_tropical_1", "TropicalMap"}}) {
    EXPECT_EQ(own.Quests()[index].questId, id);
    EXPECT_EQ(own.Quests()[index].HandInMapId(), map);
  }
  EXPECT_EQ(own.Quests()[5].requiredExp, 28500);
  EXPECT_EQ(own.Quests()[5].rewardLevel, 2);
  EXPECT_EQ(own.Levels()[1].trialRequiredExp, 85500);
  EXPECT_EQ(own.Levels()[9].trialRequiredExp, 0);
  EXPECT_FALSE(own.Quests()[42].HasKillObjective());

  // Levels given as 0 are numbered by position, so the trial of the second one leads to level 3. A
  // daily quest without hours gets 24.
  const QuestTable made(
      {{.level = 0, .quests = {{.questId = "a"}}}, {.level = 0, .trial = {.questId = "b"}}},
      {{.questId = "c", .dailyResetHours = 0, .questLevel = 0}});
  EXPECT_EQ(made.Quests()[0].questLevel, 1);
  EXPECT_EQ(made.Quests()[1].rewardLevel, 3);
  EXPECT_EQ(made.Quests()[2].questLevel, 1);
  EXPECT_EQ(made.Quests()[2].dailyResetHours, 24);
}

TEST(QuestManager, LoadsWhatIsStillOfUse) {
  Sea sea;
  auto& quests = *sea.ServerShip(sea.Join()).Get<QuestManager>();
  PlayerState stored;
  stored.playerLevel = 42;
  // States outside the range are brought back into it, 9 to 3 and -1 to 0, and an unknown quest is
  // skipped. The first daily quest was due a second ago and starts afresh; the second has 100
  // seconds left and keeps its state.
  stored.questData = {{"quest_1_1", 3, 5, 0, 3, 0, 0},
                      {"quest_of_old", 1},
                      {"quest_1_2", 9, 1},
                      {"quest_1_3", -1, 2},
                      {"daily_tropical_1", 3, 15, 0, 0, 0, UtcSeconds() - 1},
                      {"daily_tropical_2", 3, 0, 0, 0, 1000000, UtcSeconds() + 100}};
  quests.Apply(stored);
  EXPECT_EQ(quests.playerLevel, 10);
  const int firstDaily = quests.GetQuestIndexById("daily_tropical_1");
  for (auto [index, state] : {std::pair(-1, 0),
                              {0, 3},
                              {1, 3},
                              {2, 0},
                              {firstDaily, 0},
                              {firstDaily + 1, 3},
                              {firstDaily + 2, 0}})
    EXPECT_EQ(quests.GetQuestState(index), state) << index;
  EXPECT_EQ(quests.GetQuestKills(firstDaily), 0);

  // Shifts of 99 and then 2 seconds stop just before and just after the reset. The sea is stepped
  // each time, because the manager notices the new time while running.
  ShiftUtc(99);
  sea.StepFor(1);
  EXPECT_EQ(quests.GetQuestState(firstDaily + 1), 3);
  ShiftUtc(2);
  sea.StepFor(1);
  // Takes back both shifts, so that later tests find the clock as it was.
  ShiftUtc(-101);
  EXPECT_EQ(quests.GetQuestState(firstDaily + 1), 0);
  EXPECT_EQ(quests.GetQuestDamage(firstDaily + 1), 0);
}
