#include "quests/quest_manager.h"
#include "persistence/player_save.h"

#include "engine/clock.h"
#include "world/sea_test.h"

TEST(QuestTable, PutsAllQuestsInOneRow) {
  const QuestTable own;
  std::vector<std::string> ids;
  for (const auto& quest : own.Quests()) ids.push_back(quest.questId);
  EXPECT_EQ(ids, (std::vector<std::string>{"quest_1_1", "quest_1_2", "quest_1_3", "quest_1_4",
                                           "quest_1_5", "quest_1_test", "daily_tropical_1",
                                           "daily_tropical_2"}));
  EXPECT_EQ(own.Quests()[5].requiredExp, 28500);
  EXPECT_EQ(own.Quests()[5].rewardLevel, 2);
  for (auto [index, map] : {std::pair(0, "1-2"), {2, "1-1"}, {3, "1-2"}, {5, "1-2"}})
    EXPECT_EQ(own.Quests()[index].HandInMapId(), map);
  EXPECT_FALSE(own.Quests()[7].HasKillObjective());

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
  stored.questData = {{"quest_1_1", 3, 5, 0, 3, 0, 0},
                      {"quest_of_old", 1},
                      {"quest_1_2", 9, 1},
                      {"quest_1_3", -1, 2},
                      {"daily_tropical_1", 3, 15, 0, 0, 0, UtcSeconds() - 1},
                      {"daily_tropical_2", 3, 0, 0, 0, 1000000, UtcSeconds() + 100}};
  quests.Apply(stored);
  EXPECT_EQ(quests.playerLevel, 10);
  std::vector<int> states;
  for (int i = -1; i <= quests.QuestCount(); ++i) states.push_back(quests.GetQuestState(i));
  EXPECT_EQ(states, (std::vector{0, 3, 3, 0, 0, 0, 0, 0, 3, 0}));
  EXPECT_EQ(quests.GetQuestKills(6), 0);

  ShiftUtc(101);
  quests.EnsureDailyQuestResetIfNeeded(7);
  ShiftUtc(-101);
  EXPECT_EQ(quests.GetQuestState(7), 0);
  EXPECT_EQ(quests.GetQuestDamage(7), 0);
}
