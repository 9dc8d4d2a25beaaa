#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "engine/cooldown.h"
#include "engine/world.h"
#include "net/connection.h"
#include "protocol/ranking_messages.h"

// Gives players battle points for sinking others, and tells them theirs and who has the most.
class BattlePointsSystem : public Component {
 public:
  static BattlePointsSystem* Instance() { return World::Current().FindFirst<BattlePointsSystem>(); }

  void LoadPlayerBattlePoints(int playerId);  // and shows the medal on the ship
  // Tells how many points it gave, at once or later on the main thread.
  void TryAwardKillBattlePoints(int killerId, int victimId, int victimLevel,
                                std::function<void(int)> onResult);

  void OnStart() override;

 private:
  using Entries = std::vector<BattlePointsLeaderboardEntry>;

  void Tell(int playerId, int64_t points, int gained);

  void AskForLeaderboard(Connection& client, int rows);
  void ReadLeaderboard();
  void SendLeaderboard(Connection& client, int rows) const;

  void ForgetOldKills();

  std::unordered_map<int, int> awards;  // by player: how many there were
  std::set<int> unread;                 // players whose points are to be read again

  std::optional<Entries> leaderboard;
  Cooldown isFresh;
  bool isReading = false;
  std::map<ConnectionId, int> waiting;  // for how many rows of it
};
