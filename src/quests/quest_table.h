#pragma once
#include <memory>
#include <string>
#include <vector>

class FieldVisitor;
class Json;

// What a quest asks for and gives. A captain hands it out, and he or another one takes it back.
struct QuestData {
  std::string questId, questTitle, questDescription, storyText;
  std::string prerequisiteQuestId;  // empty: none
  bool isDailyQuest = false;
  int dailyResetHours = 24;  // from the reward until it is available again

  int questLevel = 1;  // of the player who may take it
  bool isTrial = false;
  int requiredExp = 0;  // of a trial
  int rewardLevel = 0;  // that a trial leads to

  std::string takeMapId, captainName, captainImageResource;
  std::string deliverMapId, deliverCaptainName, deliverCaptainImageResource;

  std::string targetNpcName, targetIconResource;
  int requiredKills = 0;
  std::string targetNpcName2, targetIconResource2;
  int requiredKills2 = 0;
  std::string collectTargetName, collectIconResource;
  int requiredCollects = 0;
  std::string damageTargetNpcName;  // empty: any computer ship
  int requiredDamage = 0;
  std::string objectiveMapId;  // where progress counts; empty: everywhere

  int goldReward = 0, pearlsReward = 0, expReward = 0;
  std::string rewardAmmoId;
  int rewardAmmoQuantity = 0;

  bool HasDeliverLocation() const { return !deliverMapId.empty() && deliverMapId != takeMapId; }
  const std::string& HandInMapId() const { return HasDeliverLocation() ? deliverMapId : takeMapId; }
  bool HasKillObjective() const { return !targetNpcName.empty() && requiredKills > 0; }
  bool HasKillObjective2() const { return !targetNpcName2.empty() && requiredKills2 > 0; }
  bool HasCollectObjective() const { return !collectTargetName.empty() && requiredCollects > 0; }
  bool HasDamageObjective() const { return requiredDamage > 0; }
  bool HasObjectiveMapRestriction() const { return !objectiveMapId.empty(); }

  void Fields(FieldVisitor& field);
};

// The quests of one player level. They are done in their order; the trial then leads to the next.
struct QuestLevelData {
  int level = 0;  // 0: its place among the levels, from 1 on
  std::vector<QuestData> quests;
  int trialRequiredExp = 0;
  QuestData trial;  // without an id: none

  void Fields(FieldVisitor& field);
};

// All quests that there are: the game's own, unless the player template sets others. Copies share
// their content.
class QuestTable {
 public:
  QuestTable();
  QuestTable(std::vector<QuestLevelData> levels, std::vector<QuestData> dailyQuests);

  const std::vector<QuestLevelData>& Levels() const { return content->levels; }
  // Level by level, each followed by its trial, then the daily ones. Their places here are what
  // server and client call them by.
  const std::vector<QuestData>& Quests() const { return content->quests; }

 private:
  friend void ReadField(const Json& json, QuestTable& table);
  struct Content {
    std::vector<QuestLevelData> levels;
    std::vector<QuestData> dailyQuests, quests;
  };
  std::shared_ptr<const Content> content;
};

// From the members "levels" and "dailyQuests", either of which may be missing.
void ReadField(const Json& json, QuestTable& table);
