#pragma once
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/vector.h"

class CanvasGroup;
class RectTransform;

// Short lines at the top of the game's view that tell of rewards, refusals and news. A new one
// comes on top and pushes the others down; each is gone after some seconds. They are English and
// shown in the player's language; names go in as written. The logs keep them: rewards as loot, what
// ShowLine shows as announcements.
class RewardNotificationUI : public Component {
 public:
  static void EnsureExists();  // once, whatever the scene; not for load-test clients
  static RewardNotificationUI* Instance();

  // Each makes sure of the instance; without one it does nothing.
  static void ShowLine(const std::string& text, const Color& color = {});
  static void ShowGlitterReward(const std::string& text);  // any reward that has its own words
  static void ShowQuestReward(int gold, int pearls, int exp, const std::string& questMessage);
  static void ShowNpcReward(int gold, int pearls, int exp, const std::string& npcName,
                            bool isKiller);
  static void ShowShopReward(const std::string& rewardType, int rewardAmount,
                             const std::string& sku);
  static void ShowPvpKill(const std::string& victimName, int bpGained);

  void AddLine(const std::string& text, const Color& color = {});  // which no log keeps

  float End() const;  // the distance of the last line's lower edge from the view's upper one

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Line {
    Ref<RectTransform> place;
    Ref<CanvasGroup> group;
    float age = 0, y = 0, targetY = 0;
  };

  Ref<RectTransform> container;
  std::vector<Line> lines;  // the oldest first
};
