/*
 * Builds the flat list of quests whose positions serve as quest indices, and reads changes to it
 * from JSON. The constructor fills in what follows from a quest's place, such as its level or its
 * being a trial, and appends it to the list. ReadField goes through the same constructor, so data
 * that was read gets the same treatment.
 */
#include "quests/quest_table.h"

#include "engine/fields.h"

// isDailyQuest, isTrial, requiredExp and rewardLevel are not read here, because the QuestTable
// constructor sets them.
void QuestData::Fields(FieldVisitor& field) {
  field("questId", questId);
  field("questTitle", questTitle);
  field("questDescription", questDescription);
  field("storyText", storyText);
  field("prerequisiteQuestId", prerequisiteQuestId);
  field("dailyResetHours", dailyResetHours);
  field("questLevel", questLevel);
  field("takeMapId", takeMapId);
  field("captainName", captainName);
  field("captainImageResource", captainImageResource);
  field("deliverMapId", deliverMapId);
  field("deliverCaptainName", deliverCaptainName);
  field("deliverCaptainImageResource", deliverCaptainImageResource);
  field("targetNpcName", targetNpcName);
  field("targetIconResource", targetIconResource);
  field("requiredKills", requiredKills);
  field("targetNpcName2", targetNpcName2);
  field("targetIconResource2", targetIconResource2);
  field("requiredKills2", requiredKills2);
  field("collectTargetName", collectTargetName);
  field("collectIconResource", collectIconResource);
  field("requiredCollects", requiredCollects);
  field("damageTargetNpcName", damageTargetNpcName);
  field("requiredDamage", requiredDamage);
  field("objectiveMapId", objectiveMapId);
  field("goldReward", goldReward);
  field("pearlsReward", pearlsReward);
  field("expReward", expReward);
  field("rewardAmmoId", rewardAmmoId);
  field("rewardAmmoQuantity", rewardAmmoQuantity);
}

void QuestLevelData::Fields(FieldVisitor& field) {
  field("level", level);
  field("quests", quests);
  field("trialRequiredExp", trialRequiredExp);
  field("trial", trial);
}

QuestTable::QuestTable(std::vector<QuestLevelData> levels, std::vector<QuestData> dailyQuests) {
  auto made = std::make_shared<Content>();
  for (size_t i = 0; i < levels.size(); ++i) {
    auto& level = levels[i];
    // A third entry without a level becomes level 3.
    if (level.level <= 0) level.level = int(i) + 1;
    for (auto& quest : level.quests) {
      // The enclosing level wins over whatever level the quest itself names.
      quest.questLevel = level.level;
      made->quests.push_back(quest);
    }
    if (level.trial.questId.empty()) continue;
    level.trial.isTrial = true;
    level.trial.questLevel = level.level;
    // The experience is given beside the trial and copied into it, so that the flat list holds it
    // too.
    level.trial.requiredExp = level.trialRequiredExp;
    level.trial.rewardLevel = level.level + 1;
    made->quests.push_back(level.trial);
  }
  for (auto& quest : dailyQuests) {
    quest.isDailyQuest = true;
    if (quest.questLevel <= 0) quest.questLevel = 1;
    if (quest.dailyResetHours <= 0) quest.dailyResetHours = 24;
    made->quests.push_back(quest);
  }
  // Moved only after the quests were copied out. The completed sources are kept so that ReadField
  // can build on them.
  made->levels = std::move(levels);
  made->dailyQuests = std::move(dailyQuests);
  content = std::move(made);
}

void ReadField(const Json& json, QuestTable& table) {
  if (json["levels"].IsMissing() && json["dailyQuests"].IsMissing()) return;
  // Works on copies, since the content is shared and constant. A half missing from the JSON keeps
  // its present quests, and the new table leaves other copies as they were.
  auto levels = table.content->levels;
  auto dailyQuests = table.content->dailyQuests;
  if (!json["levels"].IsMissing()) ReadField(json["levels"], levels);
  if (!json["dailyQuests"].IsMissing()) ReadField(json["dailyQuests"], dailyQuests);
  table = QuestTable(std::move(levels), std::move(dailyQuests));
}
