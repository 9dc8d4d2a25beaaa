#pragma once
#include "engine/component.h"

// What a player sees of the event map: its countdowns, and how far its boss is.
class TropicalClientUI : public Component {
 public:
  static void EnsureExists() {}

  static bool InsideTropical() { return false; }  // the own ship
  static int KillCount() { return 0; }
  static int KillTarget() { return 75; }  // brings the boss
  static bool BossActive() { return false; }
};
