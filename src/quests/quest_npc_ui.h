#pragma once
#include <string>

#include "client/kit/rows.h"
#include "quests/quest_manager.h"

class Window;

// The dialog in which a captain offers a quest and takes it back. While it is open it follows what
// the server says of the quest.
class QuestNpcUI : public Component {
 public:
  static QuestNpcUI* CreateInstance();  // the scene's; none without one
  static bool IsPointerInsideOpenPanel();

  // As the captain of a map tells it.
  void ShowQuest(QuestManager& manager, int questIndex, const std::string& mapId);
  void HideQuest();
  bool IsVisibleForMap(const std::string& mapId) const;  // with "" for any map

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Reward {
    std::string icon, amount, name;
    bool operator==(const Reward&) const = default;
  };
  struct View {  // all that what is seen depends on
    QuestProgress progress;
    bool isUnlocked = false, hasRoom = false, isWaiting = false;
    std::string language;
    bool operator==(const View&) const = default;
  };

  const QuestData& Quest() const { return quests->Quests()[questIndex]; }
  View Look() const;
  void Fill();
  void FillButtons();
  std::string Details() const;
  std::vector<Reward> Rewards() const;
  void Order(const std::function<void()>& command);

  Ref<Window> window;
  Rows<Reward> questRewards, trialRewards;

  Ref<QuestManager> quests;
  int questIndex = -1;
  std::string mapId;
  View view;
  double answerDue = 0;  // until then no further command is sent
};
