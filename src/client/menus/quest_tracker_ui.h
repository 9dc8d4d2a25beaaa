#pragma once
#include "client/kit/rows.h"
#include "quests/quest_manager.h"

class Window;

// The log of the quests that the player has taken, on the button that opens it.
class QuestTrackerUI : public Component {
 public:
  void TogglePanel();

  void OnUpdate() override;

 private:
  struct Entry {
    int questIndex = 0;
    std::string title, objectives, handInMapId;
    Sprite giver, taker;
    bool operator==(const Entry&) const = default;
  };
  Entry Describe(int questIndex, const QuestData& quest, const QuestProgress& progress) const;

  Ref<Window> window;
  Rows<Entry> entries;
  std::vector<QuestProgress> shown;
  std::string language;  // of what is shown
};
