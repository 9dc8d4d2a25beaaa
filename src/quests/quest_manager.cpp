/*
 * Decides which quests a player can take, carry on or hand in, and moves progress to and from
 * storage. IsQuestUnlocked judges a quest by itself, IsOfferedOn adds its state and the map, and
 * TryGetQuestChoiceForMap picks from what is offered. One index serves for the table, `progress`
 * and `dailyNextReset`, so they must match in order and length, and both lists must be filled
 * before Apply runs. Saved data goes by id instead.
 */
#include "quests/quest_manager.h"

#include <algorithm>

#include "client/shell/localization_manager.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "persistence/goods.h"
#include "persistence/player_save.h"
#include "player/player_currency.h"

static const Registered<QuestManager> registered;

void QuestManager::Fields(FieldVisitor& field) {
  field("", table);
  field("maxActiveDailyQuests", maxActiveDailyQuests);
  field("maxActiveNormalQuests", maxActiveNormalQuests);
  field("questCommandCooldownSeconds", questCommandCooldownSeconds);
}

int QuestManager::GetQuestIndexById(std::string_view questId) const {
  for (int i = 0; i < QuestCount(); ++i)
    if (Quests()[i].questId == questId) return i;
  return -1;
}

// Outside the list the state is 0, which reads as Available; where that matters the bounds are
// checked first, as in IsQuestUnlocked.
QuestProgress QuestManager::ProgressOf(int questIndex) const {
  const bool exists = questIndex >= 0 && questIndex < int(progress.Size());
  return exists ? progress[questIndex] : QuestProgress();
}

template <class Condition>
int QuestManager::CountActive(Condition&& isMeant) const {
  int count = 0;
  // A quest that is ready to claim is active too, so it still counts against the limits.
  for (int i = 0; i < QuestCount(); ++i) count += IsActive(i) && isMeant(Quests()[i]);
  return count;
}
bool QuestManager::HasActiveTrial() const {
  return CountActive(
      [this](const QuestData& quest) { return quest.isTrial && quest.questLevel <= playerLevel; });
}
bool QuestManager::CanAcceptMoreNormalQuests() const {
  // With the limit at 2, one active quest gives 1 < 2 and leaves room for another; with two, 2 < 2
  // fails. A limit of 0 or less counts as 1.
  return CountActive([this](const QuestData& quest) {
           return !quest.isTrial && !quest.isDailyQuest && quest.questLevel <= playerLevel;
         }) < std::max(1, maxActiveNormalQuests);
}
bool QuestManager::CanAcceptMoreDailyQuests() const {
  return CountActive([](const QuestData& quest) { return quest.isDailyQuest; }) <
         std::max(1, maxActiveDailyQuests);
}

// A normal quest passes its own index as `end`, so only quests of its level that stand before it
// must be rewarded; a trial passes the full count. With none to check the answer is true.
bool QuestManager::AreNormalQuestsRewarded(int level, int end) const {
  for (int i = 0; i < end; ++i) {
    const QuestData& quest = Quests()[i];
    if (!quest.isTrial && !quest.isDailyQuest && quest.questLevel == level &&
        !IsInState(i, QuestState::Rewarded))
      return false;
  }
  return true;
}

bool QuestManager::AreTrialsRewardedBelow(int level) const {
  for (int i = 0; i < QuestCount(); ++i)
    if (Quests()[i].isTrial && Quests()[i].questLevel < level &&
        !IsInState(i, QuestState::Rewarded))
      return false;
  return true;
}

bool QuestManager::IsQuestUnlocked(int questIndex) const {
  if (questIndex < 0 || questIndex >= int(progress.Size())) return false;
  const QuestData& quest = Quests()[questIndex];
  if (IsInState(questIndex, QuestState::Rewarded) || playerLevel < quest.questLevel) return false;
  if (quest.isDailyQuest) return true;
  if (quest.isTrial)
    return playerLevel < quest.rewardLevel && AreTrialsRewardedBelow(quest.questLevel) &&
           AreNormalQuestsRewarded(quest.questLevel, QuestCount()) &&
           Get<PlayerCurrency>()->exp >= quest.requiredExp;
  // An index of -1, for no prerequisite or an unknown id, counts as fulfilled below.
  const int prerequisite = GetQuestIndexById(quest.prerequisiteQuestId);
  return AreNormalQuestsRewarded(quest.questLevel, questIndex) &&
         (prerequisite < 0 || IsInState(prerequisite, QuestState::Rewarded));
}

static std::string Marked(int value) { return AsWritten(std::to_string(value)); }

// An empty text doesn't mean that the quest is open: too low a level or an unrewarded earlier
// trial gives none either. IsQuestUnlocked is what decides.
std::string QuestManager::GetQuestLockReason(int questIndex) const {
  if (questIndex < 0 || questIndex >= QuestCount()) return {};
  const QuestData& quest = Quests()[questIndex];
  if (quest.isTrial) {
    const int exp = Get<PlayerCurrency>()->exp;
    if (!AreNormalQuestsRewarded(quest.questLevel, QuestCount()))
      return Concat("Complete all level ", Marked(quest.questLevel), " quests first.");
    if (exp >= quest.requiredExp) return {};
    return Concat("Need ", Marked(quest.requiredExp), " EXP. (Current: ", Marked(exp), ")");
  }
  const int prerequisite = GetQuestIndexById(quest.prerequisiteQuestId);
  if (prerequisite < 0 || IsInState(prerequisite, QuestState::Rewarded)) return {};
  return Concat("Complete \"", AsWritten(LocalizationManager::T(Quests()[prerequisite].questTitle)),
                "\" first.");
}

bool QuestManager::IsOfferedOn(const std::string& mapId, int questIndex) const {
  const QuestData& quest = Quests()[questIndex];
  const bool isTakenHere = quest.takeMapId == mapId, isHandedInHere = quest.HandInMapId() == mapId;
  // A quest taken on 1-1 and handed in on 1-2 is offered on 1-1 while available, on both while in
  // progress, and on 1-2 alone when ready.
  switch (QuestState(GetQuestState(questIndex))) {
    case QuestState::Available:
      return isTakenHere && IsQuestUnlocked(questIndex);
    case QuestState::InProgress:
      return isTakenHere || isHandedInHere;
    case QuestState::ReadyToClaim:
      return isHandedInHere;
    case QuestState::Rewarded:
      break;
  }
  return false;
}

QuestManager::Choice QuestManager::TryGetQuestChoiceForMap(const std::string& mapId) const {
  Choice choice;
  if (mapId.empty()) return choice;
  for (int i = 0; i < int(progress.Size()); ++i) {
    // A reference to the slot for this kind of quest, so the lowest index wins in each. Daily
    // quests share the normal slot.
    int& chosen = Quests()[i].isTrial ? choice.trialQuestIndex : choice.normalQuestIndex;
    if (chosen < 0 && IsOfferedOn(mapId, i)) chosen = i;
  }
  return choice;
}

void QuestManager::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  if (stored.playerLevel > 0) playerLevel = std::min(stored.playerLevel, MaxPlayerLevel);
  for (const auto& quest : stored.questData) {
    const int index = GetQuestIndexById(quest.questId);
    if (index < 0) continue;  // it is no longer in the game
    // Keeps the number within QuestState: 7 becomes 3, -1 becomes 0.
    const int state = std::clamp(quest.state, 0, int(QuestState::Rewarded));
    progress.Set(index, {state, quest.kills, quest.kills2, quest.collects, quest.damage});
    dailyNextReset[index] = quest.dailyNextResetUtc;
    // Comes after state and reset time are in place, so a daily quest whose time ran out while the
    // player was away is available at once.
    EnsureDailyQuestResetIfNeeded(index);
  }
}

QuestSaveData QuestManager::Stored(int questIndex) const {
  // Bound by position: when members of QuestProgress move, this line must follow, as two ints
  // would swap unnoticed.
  const auto& [state, kills, kills2, collects, damage] = progress[questIndex];
  return {Quests()[questIndex].questId, state, kills, kills2, collects, damage,
          dailyNextReset[questIndex]};
}

void QuestManager::AddTo(PlayerSavePayload& player) const {
  player.playerLevel = playerLevel;
  // Available quests are left out; Apply changes nothing for a quest without a record.
  for (int i = 0; i < int(progress.Size()); ++i)
    if (progress[i].state != 0) player.questData.push_back(Stored(i));
}

// Quests and level are the two things that AddTo writes.
bool QuestManager::Keeps(const Goods& goods) const {
  return !goods.quests.empty() || goods.playerLevel;
}
