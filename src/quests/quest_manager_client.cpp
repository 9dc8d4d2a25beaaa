/*
 * Shows the notice for a rewarded quest on the player's screen; a trial also names the new level,
 * and an index outside the table shows nothing.
 */
#include "client/hud/reward_notification_ui.h"
#include "engine/text.h"
#include "quests/quest_manager.h"

void QuestManager::ShowReward(int questIndex, int newLevel) {
  if (questIndex < 0 || questIndex >= QuestCount()) return;
  const QuestData& quest = Quests()[questIndex];
  RewardNotificationUI::ShowQuestReward(
      quest.goldReward, quest.pearlsReward, quest.expReward,
      quest.isTrial ? Concat("Trial Complete! Level ", AsWritten(std::to_string(newLevel)), "!")
                    : "Quest Complete!");
}
