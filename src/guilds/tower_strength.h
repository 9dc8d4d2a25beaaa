#pragma once
#include <algorithm>

// How strong a tower of a guild island is, compared to the same one of level 1.
struct TowerStrength {
  float strength, reload;  // of hit points and damage; of the seconds between two shots

  static TowerStrength OfLevel(int level) {
    static constexpr TowerStrength byLevel[] = {{1, 1}, {1.2f, 0.9f}, {1.4f, 0.8f}};
    return byLevel[std::clamp(level, 1, 3) - 1];
  }
};
