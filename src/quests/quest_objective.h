#pragma once
#include <span>

#include "quests/quest_manager.h"

// What a player does for his quests.
enum class Deed { Kill, Collect, Damage };

// One of the things that a quest may ask for. All quests have the same four, most leave some out.
struct QuestObjective {
  Deed deed;
  std::string QuestData::*target;  // no damage target: any foe
  int QuestData::*required;
  int QuestProgress::*done;
  std::span<const char* const> names;  // that administrators call it by

  bool IsPartOf(const QuestData& quest) const;
  bool IsMeantBy(const QuestData& quest, Deed what, std::string_view whom) const;
  int RequiredBy(const QuestData& quest) const { return IsPartOf(quest) ? quest.*required : 0; }
  void Add(const QuestData& quest, QuestProgress& progress, int amount) const;

  static std::span<const QuestObjective> All();
  static bool AreAllMet(const QuestData& quest, const QuestProgress& progress);
};
