#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"
#include "protocol/event_map_messages.h"

// What the player sees of the event map: the countdowns on the way there and back, the way out, how
// far its boss is, and when it comes. It belongs to the own ship, so that nothing of it outlasts
// the connection.
class TropicalClientUI : public Component {
 public:
  static bool InsideTropical();  // the own ship
  static int KillCount() { return State().killCount; }
  static int KillTarget() { return State().killTarget; }  // brings the boss
  static bool BossActive() { return State().bossActive; }

  void OnCreate() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  static const TropicalStateMessage& State();
  void ShowBar();
  void TellOfHit();
  void Leave();

  TropicalStateMessage state{.killTarget = 75};
  int secondsLeft = 0;  // of a countdown; 0: there is none
  double countdownBegan = 0;
  Cooldown leaveRequest;
};
