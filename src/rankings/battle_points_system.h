#pragma once
#include "engine/component.h"

// What players earn by sinking each other.
class BattlePointsSystem : public Component {
 public:
  void LoadPlayerBattlePoints(int) {}
};
