#pragma once
#include <string>

#include "client/kit/rows.h"
#include "engine/cooldown.h"
#include "protocol/ranking_messages.h"

class Dropdown;
class Tabs;

// The hall of fame's window: who is the best at what, and how far the player is himself.
class HallOfFameUI : public Component {
 public:
  void TogglePanel();

  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;

 private:
  enum Tab { RankingTab, OwnRankTab };
  struct Row {
    int rank = 0;
    std::string name;
    int64_t amount = 0;
    bool isOwn = false;
    bool operator==(const Row&) const = default;
  };
  // A question that waits for its answer. The server hears one of a kind every 1.5 seconds; what
  // the player has chosen meanwhile is asked at their end.
  struct Question {
    bool isOpen = false;
    Cooldown pause;
    bool IsDue() { return isOpen && pause.TryBegin(1.5); }
  };

  void AskForList();
  void ShowList(const HallOfFameResponseMessage& message);
  void ShowPlaceholders();
  void ShowCountdown();
  void ShowOwnRank(const HallOfFameMyRankResponseMessage& message);

  Ref<Tabs> tabs;
  Ref<Dropdown> category;
  Rows<Row> best, near;
  Question list, ownRank;
  int askedCategory = -1;
  double refreshAt = -1;  // none known
  int shownSeconds = -1;
};
