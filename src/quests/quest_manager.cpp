#include "quests/quest_manager.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/fields.h"
#include "persistence/goods.h"
#include "persistence/player_save.h"

static const Registered<QuestManager> registered;

void QuestManager::Fields(FieldVisitor& field) {
  field("", table);
  field("maxActiveDailyQuests", maxActiveDailyQuests);
  field("maxActiveNormalQuests", maxActiveNormalQuests);
}

void QuestManager::OnServerStart() {
  dailyNextReset.assign(Quests().size(), 0);
  progress.Clear();
  for (int i = 0; i < QuestCount(); ++i) progress.Add({});
}

int QuestManager::GetQuestIndexById(std::string_view questId) const {
  for (int i = 0; i < QuestCount(); ++i)
    if (Quests()[i].questId == questId) return i;
  return -1;
}

QuestProgress QuestManager::ProgressOf(int questIndex) const {
  const bool exists = questIndex >= 0 && questIndex < int(progress.Size());
  return exists ? progress[questIndex] : QuestProgress();
}

void QuestManager::EnsureDailyQuestResetIfNeeded(int questIndex) {
  if (!ServerOnly() || questIndex < 0 || questIndex >= int(progress.Size())) return;
  int64_t& nextReset = dailyNextReset[questIndex];
  if (!Quests()[questIndex].isDailyQuest || nextReset <= 0 || nextReset > UtcSeconds()) return;
  nextReset = 0;
  progress.Set(questIndex, {});
}

void QuestManager::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  if (stored.playerLevel > 0) playerLevel = std::min(stored.playerLevel, MaxPlayerLevel);
  for (const auto& quest : stored.questData) {
    const int index = GetQuestIndexById(quest.questId);
    if (index < 0) continue;  // it is no longer in the game
    const int state = std::clamp(quest.state, 0, int(QuestState::Rewarded));
    progress.Set(index, {state, quest.kills, quest.kills2, quest.collects, quest.damage});
    dailyNextReset[index] = quest.dailyNextResetUtc;
    EnsureDailyQuestResetIfNeeded(index);
  }
}

void QuestManager::AddTo(PlayerSavePayload& player) const {
  player.playerLevel = playerLevel;
  for (size_t i = 0; i < progress.Size(); ++i)
    if (const auto& [state, kills, kills2, collects, damage] = progress[i]; state != 0)
      player.questData.push_back(
          {Quests()[i].questId, state, kills, kills2, collects, damage, dailyNextReset[i]});
}

void QuestManager::TakeOver(const PlayerState& player, const Goods& goods) {
  if (!goods.quests.empty() || goods.playerLevel) Apply(player);
}
