#pragma once
#include "net/record.h"
#include "net/synced.h"
#include "net/synced_list.h"
#include "persistence/player_snapshot.h"
#include "quests/quest_table.h"

enum class QuestState { Available, InProgress, ReadyToClaim, Rewarded };

// How far a player is in one quest.
struct QuestProgress {
  int state = 0;  // a QuestState
  int kills = 0, kills2 = 0, collects = 0, damage = 0;

  bool operator==(const QuestProgress&) const = default;
};

// A player's quests and level. Quests are addressed by their place in the table, on the wire too;
// their ids serve for what is stored. Only the player's own client sees the progress.
class QuestManager final : public NetComponent, public SavedPart {
 public:
  static constexpr int MaxPlayerLevel = 10;

  Synced<int> playerLevel{this, 1};
  SyncedList<QuestProgress> progress{this};  // of each quest in the table

  const std::vector<QuestData>& Quests() const { return table.Quests(); }
  const std::vector<QuestLevelData>& Levels() const { return table.Levels(); }
  int QuestCount() const { return int(Quests().size()); }
  int GetQuestIndexById(std::string_view questId) const;  // or -1

  // Of a quest that doesn't exist, all are 0.
  int GetQuestState(int questIndex) const { return ProgressOf(questIndex).state; }
  int GetQuestKills(int questIndex) const { return ProgressOf(questIndex).kills; }
  int GetQuestKills2(int questIndex) const { return ProgressOf(questIndex).kills2; }
  int GetQuestCollects(int questIndex) const { return ProgressOf(questIndex).collects; }
  int GetQuestDamage(int questIndex) const { return ProgressOf(questIndex).damage; }

  // On the server: a daily quest whose time has come is available again.
  void EnsureDailyQuestResetIfNeeded(int questIndex);

  // On the server: what the player did for his quests. Animals count as the ships do.
  void OnNpcKilled(const std::string& /*npcName*/) {}
  void OnNpcDamaged(const std::string& /*npcName*/, int /*damage*/) {}
  void OnGlitterCollected() {}
  // For administrators; `result` tells what happened, or why nothing did.
  bool AdminAddQuestProgress(std::string_view /*questSelector*/,
                             std::string_view /*objectiveSelector*/, int /*amount*/,
                             std::string& /*result*/) {
    return false;
  }

  // What the captain of a map may talk about now, by quest index; -1: nothing.
  struct Choice {
    int normalQuestIndex = -1, trialQuestIndex = -1;
  };
  Choice TryGetQuestChoiceForMap(const std::string& /*mapId*/) const { return {}; }
  bool IsQuestUnlocked(int /*questIndex*/) const { return false; }
  std::string GetQuestLockReason(int /*questIndex*/) const { return {}; }
  bool HasActiveTrial() const { return false; }
  bool CanAcceptMoreNormalQuests() const { return false; }

  void CmdAcceptQuest(int /*questIndex*/) {}
  void CmdAbandonQuest(int /*questIndex*/) {}
  void CmdClaimReward(int /*questIndex*/) {}

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  void TakeOver(const PlayerState& player, const Goods& goods) override;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override { syncToOwnerOnly = true; }
  void OnServerStart() override;

 private:
  QuestProgress ProgressOf(int questIndex) const;

  QuestTable table;
  int maxActiveDailyQuests = 2, maxActiveNormalQuests = 2;
  std::vector<int64_t> dailyNextReset;  // Unix seconds, by quest; 0 = none
};
