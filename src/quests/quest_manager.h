#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/record.h"
#include "net/synced.h"
#include "net/synced_list.h"
#include "persistence/player_snapshot.h"
#include "persistence/quest_save_data.h"
#include "quests/quest_table.h"

enum class QuestState { Available, InProgress, ReadyToClaim, Rewarded };

enum class Deed;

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
  void OnNpcKilled(const std::string& npcName);
  void OnNpcDamaged(const std::string& npcName, int damage);
  void OnGlitterCollected();
  // For administrators; `result` tells what happened, or why nothing did.
  bool AdminAddQuestProgress(std::string_view questSelector, std::string_view objectiveSelector,
                             int amount, std::string& result);

  // What the captain of a map may talk about now, by quest index; -1: nothing.
  struct Choice {
    int normalQuestIndex = -1, trialQuestIndex = -1;

    explicit operator bool() const { return normalQuestIndex >= 0 || trialQuestIndex >= 0; }
  };
  Choice TryGetQuestChoiceForMap(const std::string& mapId) const;
  bool IsQuestUnlocked(int questIndex) const;
  std::string GetQuestLockReason(int questIndex) const;  // for T(); empty: nothing to say
  bool HasActiveTrial() const;
  bool CanAcceptMoreNormalQuests() const;
  bool CanAcceptMoreDailyQuests() const;

  // The player has to be at the quest's giver, and to claim at the one who takes it back. What is
  // refused gets no answer.
  Command<int> CmdAcceptQuest{this, &QuestManager::AcceptQuest};
  Command<int> CmdAbandonQuest{this, &QuestManager::AbandonQuest};
  Command<int> CmdClaimReward{this, &QuestManager::ClaimReward};

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  bool Keeps(const Goods& goods) const override;
  void TakeOver(const PlayerState& player, bool) override { Apply(player); }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override { syncToOwnerOnly = true; }
  void OnServerStart() override;

 private:
  QuestProgress ProgressOf(int questIndex) const;
  bool IsInState(int questIndex, QuestState state) const {
    return GetQuestState(questIndex) == int(state);
  }
  bool IsActive(int questIndex) const {
    return IsInState(questIndex, QuestState::InProgress) ||
           IsInState(questIndex, QuestState::ReadyToClaim);
  }
  template <class Condition>
  int CountActive(Condition&& isMeant) const;
  bool AreNormalQuestsRewarded(int level, int end) const;  // of those before `end`
  bool AreTrialsRewardedBelow(int level) const;
  bool IsOfferedOn(const std::string& mapId, int questIndex) const;

  bool IsOnMap(const std::string& mapId) const;
  bool IsAtQuestGiver(const std::string& mapId) const;
  bool TryBeginCommand(int questIndex);
  void AcceptQuest(int questIndex);
  void AbandonQuest(int questIndex);
  void ClaimReward(int questIndex);
  void ShowReward(int questIndex, int newLevel);
  ToClient<int, int> TargetQuestRewarded{this, &QuestManager::ShowReward};

  void Count(Deed deed, std::string_view whom, int amount);
  void SetProgress(int questIndex, const QuestProgress& next);  // and has it saved
  int FindAdminQuestIndex(std::string_view quest, std::string_view objective) const;
  QuestSaveData Stored(int questIndex) const;

  QuestTable table;
  int maxActiveDailyQuests = 2, maxActiveNormalQuests = 2;
  float questCommandCooldownSeconds = 0.75f;
  Cooldown commands;
  bool isClaiming = false;              // until the database has answered
  std::vector<int64_t> dailyNextReset;  // Unix seconds, by quest; 0 = none
};
