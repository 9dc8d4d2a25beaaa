#pragma once
#include <functional>

#include "engine/world.h"

class Connection;

// Gives players battle points for sinking others.
class BattlePointsSystem : public Component {
 public:
  static BattlePointsSystem* Instance() { return World::Current().FindFirst<BattlePointsSystem>(); }
  void LoadPlayerBattlePoints(int /*playerId*/) {}  // and shows the medal on the ship
  // Tells how many points it gave, at once or later on the main thread.
  void TryAwardKillBattlePoints(Connection&, int /*killerId*/, int /*victimId*/,
                                int /*victimLevel*/, std::function<void(int)> onResult) {
    onResult(0);
  }
};
