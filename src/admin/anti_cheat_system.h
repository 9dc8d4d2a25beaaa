#pragma once
#include "engine/component.h"

// Looks at all players again and again, undoes what can't have come about by playing, and
// disconnects who keeps doing it. Administrators change its limits.
class AntiCheatSystem : public Component {
 public:
  float maxSpeedCellsPerSecond = 6;
  float maxDistancePerFrame = 2;  // world units
  int maxGoldPerSecond = 0;       // besides rewards
  bool autoKickEnabled = true, autoLogEnabled = true;
};
