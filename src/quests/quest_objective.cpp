/*
 * Describes a quest's four objectives as rows of member pointers, so that the same functions serve
 * kills, collecting and damage. A caller walks All, asks IsMeantBy, books the deed with Add and
 * then checks AreAllMet.
 */
#include "quests/quest_objective.h"

#include <algorithm>

static constexpr const char *firstKill[] = {"kill", "kill1", "kills", "kills1", "npc", "npc1"},
                            *secondKill[] = {"kill2", "kills2", "npc2"},
                            *collect[] = {"collect", "collects", "glitter"},
                            *damage[] = {"damage", "dmg"};

std::span<const QuestObjective> QuestObjective::All() {
  static constexpr QuestObjective all[] = {
      {Deed::Kill, &QuestData::targetNpcName, &QuestData::requiredKills, &QuestProgress::kills,
       firstKill},
      {Deed::Kill, &QuestData::targetNpcName2, &QuestData::requiredKills2, &QuestProgress::kills2,
       secondKill},
      {Deed::Collect, &QuestData::collectTargetName, &QuestData::requiredCollects,
       &QuestProgress::collects, collect},
      {Deed::Damage, &QuestData::damageTargetNpcName, &QuestData::requiredDamage,
       &QuestProgress::damage, damage}};
  return all;
}

bool QuestObjective::IsPartOf(const QuestData& quest) const {
  // A kill or collect objective without a target name is left out even if it has a count.
  return quest.*required > 0 && (deed == Deed::Damage || !(quest.*target).empty());
}

bool QuestObjective::IsMeantBy(const QuestData& quest, Deed what, std::string_view whom) const {
  return deed == what && IsPartOf(quest) && ((quest.*target).empty() || quest.*target == whom);
}

void QuestObjective::Add(const QuestData& quest, QuestProgress& progress, int amount) const {
  // Summed in 64 bits against overflow, then capped: 59000 plus 5000 of 60000 gives 60000. The
  // objective must be part of the quest, as clamp needs a limit not below zero.
  const int64_t sum = int64_t(progress.*done) + amount;
  progress.*done = int(std::clamp<int64_t>(sum, 0, quest.*required));
}

bool QuestObjective::AreAllMet(const QuestData& quest, const QuestProgress& progress) {
  return std::all_of(All().begin(), All().end(), [&](const QuestObjective& objective) {
    return progress.*objective.done >= objective.RequiredBy(quest);
  });
}
