#pragma once
#include "engine/component.h"

// Ranks all players by what they have done.
class HallOfFameSystem : public Component {
 public:
  static int GetMedalForRank(int /*rank*/) { return 0; }  // 18 for the first, 0 for none

  void LoadPlayerMedal(int) {}
};
