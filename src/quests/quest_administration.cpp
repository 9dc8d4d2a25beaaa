/*
 * Changes the counters of a player's quest on an administrator's word. AdminAddQuestProgress trims
 * both selectors, has FindAdminQuestIndex pick the quest and FindObjective the counter, works on a
 * copy of the progress and stores it in one go through SetProgress. Each refusal comes before
 * that, so a refused call changes no progress.
 */
#include <algorithm>

#include "engine/text.h"
#include "quests/quest_manager.h"
#include "quests/quest_objective.h"

static bool MeansAll(std::string_view selector) {
  return selector.empty() || selector == "all" || selector == "complete";
}

// By one of its names, or by its target.
static const QuestObjective* FindObjective(const QuestData& quest, std::string_view selector) {
  // A name wins over a target: once it fits, the answer is final, even if it is nullptr because
  // the quest lacks that objective. Names are compared exactly, and AdminAddQuestProgress passes
  // the selector in lower case.
  for (const QuestObjective& objective : QuestObjective::All())
    if (std::find(objective.names.begin(), objective.names.end(), selector) !=
        objective.names.end())
      return objective.IsPartOf(quest) ? &objective : nullptr;
  for (const QuestObjective& objective : QuestObjective::All())
    if (objective.IsPartOf(quest) && EqualsIgnoreCase(quest.*objective.target, selector))
      return &objective;
  return nullptr;
}

// By id or title, or for "active" the one under way that has the objective, else the first.
int QuestManager::FindAdminQuestIndex(std::string_view quest, std::string_view objective) const {
  const bool isAnyActive = quest.empty() || EqualsIgnoreCase(quest, "active");
  int firstActive = -1;
  for (int i = 0; i < int(progress.Size()); ++i) {
    const QuestData& each = Quests()[i];
    if (!isAnyActive) {
      if (EqualsIgnoreCase(each.questId, quest) || EqualsIgnoreCase(each.questTitle, quest))
        return i;
    } else if (IsActive(i)) {
      if (MeansAll(objective) || FindObjective(each, objective)) return i;
      // Only a fallback. With active quests at 3 and 7 and an objective that only 7 has, 7 is
      // returned; if neither has it, 3 is, and the caller then reports the objective as not found.
      if (firstActive < 0) firstActive = i;
    }
  }
  return firstActive;
}

bool QuestManager::AdminAddQuestProgress(std::string_view questSelector,
                                         std::string_view objectiveSelector, int amount,
                                         std::string& result) {
  if (!ServerOnly()) return false;
  const auto refuse = [&](auto... why) {
    result = Concat(why...);
    return false;
  };
  if (amount == 0) return refuse("Amount must not be 0.");
  const std::string selector = ToLower(Trim(objectiveSelector));
  const int index = FindAdminQuestIndex(Trim(questSelector), selector);
  if (index < 0)
    return refuse("Quest not found. Use quest id/title, active, or an active objective name.");
  const QuestData& quest = Quests()[index];
  // An id or title finds a quest in whatever state, so the state is checked here.
  if (IsInState(index, QuestState::Available))
    return refuse("Quest is not accepted/in progress: ", quest.questTitle);
  if (IsInState(index, QuestState::Rewarded))
    return refuse("Quest already rewarded: ", quest.questTitle);

  QuestProgress next = progress[index];
  // Each objective of the quest gets the same amount, for "complete" as well.
  if (MeansAll(selector)) {
    bool hasAny = false;
    for (const QuestObjective& objective : QuestObjective::All()) {
      if (!objective.IsPartOf(quest)) continue;
      objective.Add(quest, next, amount);
      hasAny = true;
    }
    if (!hasAny) return refuse("No matching objective to update on quest: ", quest.questTitle);
  } else {
    const QuestObjective* objective = FindObjective(quest, selector);
    if (!objective) return refuse("Objective not found on quest: ", quest.questTitle);
    objective->Add(quest, next, amount);
  }
  if (QuestObjective::AreAllMet(quest, next)) next.state = int(QuestState::ReadyToClaim);
  SetProgress(index, next);

  const bool isReady = next.state == int(QuestState::ReadyToClaim);
  result = Concat(quest.questTitle, isReady ? " [READY TO CLAIM]" : " [IN PROGRESS]");
  // Parallel to QuestObjective::All(): a further objective needs its label at the same place, or
  // the loop reads past the end of this array.
  static constexpr const char* labels[] = {" kills1=", " kills2=", " collects=", " damage="};
  for (size_t i = 0; i < QuestObjective::All().size(); ++i) {
    const QuestObjective& objective = QuestObjective::All()[i];
    result += Concat(labels[i], next.*objective.done, '/', objective.RequiredBy(quest));
  }
  return true;
}
