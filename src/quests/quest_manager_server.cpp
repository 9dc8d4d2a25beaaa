/*
 * Runs the rules of quests on the server: deeds in the world advance running quests, and a
 * player's orders accept, abandon or claim them. Deeds pass through Count, which lets the
 * QuestObjective rows decide what applies and marks a quest ready once all is met. Orders pass
 * through TryBeginCommand, which must come first because it checks the index that later steps use.
 * A claim is settled by the database, and isClaiming holds back further orders until its result
 * arrives.
 */
#include <algorithm>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "quests/quest_island_icon.h"
#include "quests/quest_manager.h"
#include "quests/quest_objective.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static constexpr double dailyCheckPeriod = 0.5;
static const PerWorld<bool> hasWarnedOfMissingGiver;

void QuestManager::OnServerStart() {
  // Both lists get one slot per quest in table order, so one index serves for all three. They are
  // sized before the timer starts to walk them.
  dailyNextReset.assign(Quests().size(), 0);
  progress.Assign(std::vector<QuestProgress>(Quests().size()));
  Every(dailyCheckPeriod, dailyCheckPeriod, [this] {
    for (int i = 0; i < QuestCount(); ++i) EnsureDailyQuestResetIfNeeded(i);
  });
}

void QuestManager::EnsureDailyQuestResetIfNeeded(int questIndex) {
  if (!ServerOnly() || questIndex < 0 || questIndex >= int(progress.Size())) return;
  // Zero means that no reset is pending. A time equal to now already counts as reached, and
  // clearing it makes the reset happen once.
  int64_t& nextReset = dailyNextReset[questIndex];
  if (!Quests()[questIndex].isDailyQuest || nextReset <= 0 || nextReset > UtcSeconds()) return;
  nextReset = 0;
  progress.Set(questIndex, {});
}

void QuestManager::SetProgress(int questIndex, const QuestProgress& next) {
  // Unchanged progress is neither set nor marked dirty, as when damage goes on after its objective
  // is full.
  if (next == progress[questIndex]) return;
  progress.Set(questIndex, next);
  MarkDirty(GetObject());
}

void QuestManager::Count(Deed deed, std::string_view whom, int amount) {
  if (!ServerOnly() || amount <= 0) return;
  for (int i = 0; i < int(progress.Size()); ++i) {
    if (!IsInState(i, QuestState::InProgress)) continue;
    const QuestData& quest = Quests()[i];
    if (quest.HasObjectiveMapRestriction() && !IsOnMap(quest.objectiveMapId)) continue;
    // All objectives add to one copy, so a deed that fits two of them, such as both kill targets
    // with the same name, counts for both and is written once.
    QuestProgress next = progress[i];
    bool isMeant = false;
    for (const QuestObjective& objective : QuestObjective::All()) {
      if (!objective.IsMeantBy(quest, deed, whom)) continue;
      objective.Add(quest, next, amount);
      isMeant = true;
    }
    if (!isMeant) continue;
    // From here on the quest is no longer in progress, so later deeds pass it by.
    if (QuestObjective::AreAllMet(quest, next)) next.state = int(QuestState::ReadyToClaim);
    SetProgress(i, next);
  }
}

void QuestManager::OnNpcKilled(const std::string& npcName) { Count(Deed::Kill, npcName, 1); }
void QuestManager::OnNpcDamaged(const std::string& npcName, int damage) {
  Count(Deed::Damage, npcName, damage);
}
void QuestManager::OnGlitterCollected() { Count(Deed::Collect, "glitter", 1); }

bool QuestManager::IsOnMap(const std::string& mapId) const {
  return Get<MapZoneManager>()->currentMapId == mapId;
}

// On a map without any giver it is enough to be there.
bool QuestManager::IsAtQuestGiver(const std::string& mapId) const {
  // An empty map id is refused, so a quest that names no map cannot be taken or handed in.
  if (mapId.empty() || !IsOnMap(mapId)) return false;
  bool isNear = false, hasGiver = false;
  GetWorld().ForEach<QuestIslandIcon>([&](const QuestIslandIcon& giver) {
    if (giver.mapId != mapId) return;
    hasGiver = true;
    isNear |= giver.IsInReachOf(GetObject());
  });
  // The exchange sets the flag and returns its old value, so the warning appears once per world,
  // whichever map lacks a giver.
  if (!hasGiver && !std::exchange(*hasWarnedOfMissingGiver, true))
    LogWarning("No quest giver on map ", mapId, ": its quests are given everywhere on it.");
  return isNear || !hasGiver;
}

bool QuestManager::TryBeginCommand(int questIndex) {
  // The cooldown stays at 0.05 seconds or more even if it is configured as zero or less.
  return commands.TryBegin(std::max(0.05f, questCommandCooldownSeconds)) && questIndex >= 0 &&
         questIndex < int(progress.Size()) && !isClaiming;
}

void QuestManager::AcceptQuest(int questIndex) {
  if (!TryBeginCommand(questIndex) || !IsInState(questIndex, QuestState::Available) ||
      !IsAtQuestGiver(Quests()[questIndex].takeMapId) || !IsQuestUnlocked(questIndex))
    return;
  const QuestData& quest = Quests()[questIndex];
  // Trials, daily quests and normal quests each have a limit of their own.
  const bool hasRoom = quest.isTrial        ? !HasActiveTrial()
                       : quest.isDailyQuest ? CanAcceptMoreDailyQuests()
                                            : CanAcceptMoreNormalQuests();
  if (hasRoom) SetProgress(questIndex, {.state = int(QuestState::InProgress)});
}

void QuestManager::AbandonQuest(int questIndex) {
  // Abandoning puts back the default progress, so what was counted is lost.
  if (TryBeginCommand(questIndex) && IsActive(questIndex)) SetProgress(questIndex, {});
}

void QuestManager::ClaimReward(int questIndex) {
  if (!TryBeginCommand(questIndex) || !IsInState(questIndex, QuestState::ReadyToClaim)) return;
  const QuestData& quest = Quests()[questIndex];
  // A trial must still be unlocked when it is claimed; for other quests the level is enough.
  const bool isOpen = quest.isTrial ? IsQuestUnlocked(questIndex) : playerLevel >= quest.questLevel;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!isOpen || !IsAtQuestGiver(quest.HandInMapId()) || !database) return;

  Goods reward{.gold = quest.goldReward, .pearls = quest.pearlsReward, .exp = quest.expReward};
  if (!quest.rewardAmmoId.empty() && quest.rewardAmmoQuantity > 0)
    reward.items = {{&PlayerState::ammoItems, quest.rewardAmmoId, quest.rewardAmmoQuantity}};
  if (quest.isTrial) reward.playerLevel = std::min(playerLevel + 1, MaxPlayerLevel);
  QuestSaveData rewarded = Stored(questIndex);
  rewarded.state = int(QuestState::Rewarded);
  if (quest.isDailyQuest)
    rewarded.dailyNextResetUtc = UtcSeconds() + int64_t(quest.dailyResetHours) * 3600;
  // The quest's new state travels in the same deal as the goods, so both are handed to the
  // database together.
  reward.quests = {rewarded};

  // Set before Settle, so that a result delivered at once still leaves the flag cleared.
  isClaiming = true;
  const int playerId = ShipIdentity::PlayerIdOf(*this);
  database->Settle(
      "Quest reward", {{playerId, {}}}, [=](Deal& deal) { deal.Give(playerId, reward); },
      [=, quests = Ref(*this)](const DealResult<>& result) {
        // The player may be gone by the time the result comes. A failed deal only clears the flag,
        // which lets him claim again.
        if (!quests) return;
        quests->isClaiming = false;
        if (result) quests->TargetQuestRewarded(questIndex, quests->playerLevel);
      });
}
