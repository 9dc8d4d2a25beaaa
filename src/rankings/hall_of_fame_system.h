#pragma once
#include "engine/component.h"

// Ranks all players by what they have done.
class HallOfFameSystem : public Component {
 public:
  void LoadPlayerMedal(int) {}
};
