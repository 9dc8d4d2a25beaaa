#pragma once
#include <string>

#include "client/kit/rows.h"
#include "protocol/ranking_messages.h"

// The window that shows the player's rank by battle points, the next one, and who has the most.
class BattlePointsPanelUI : public Component {
 public:
  void TogglePanel();

  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;

 private:
  struct Row {
    int rank = 0;
    std::string name;
    int64_t points = 0;
    int medal = 0;
    bool isOwn = false;
    bool operator==(const Row&) const = default;
  };
  void ShowRank(int64_t points, int rank) const;
  void ShowLeaderboard(const BattlePointsLeaderboardResponseMessage& message);

  Rows<Row> rows;
  std::pair<int64_t, int> shown{-1, 0};  // points and rank
  bool seeksOwnRow = false;              // since the window opened
};
