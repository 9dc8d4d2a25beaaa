#pragma once

class FieldVisitor;

// Lets the owner's client close a small distance to the server's ship by replaying the voyage a
// little faster or slower. A route that begins after a stop, a teleport or a resync is replayed
// exactly as it was sent: there it would show.
class ReplayCatchUp {
 public:
  // Below `start` units nothing happens, from `most` on the replay is `speedUp` times as fast.
  struct Range {
    float start, most, speedUp;
  };
  void Fields(FieldVisitor& field);
  bool IsHighSpeed(float speedMultiplier) const { return speedMultiplier >= highSpeed; }
  const Range& RangeAt(float speedMultiplier) const {
    return IsHighSpeed(speedMultiplier) ? fast : normal;
  }

  // The server found the replay ahead of its ship by so much (behind: below 0).
  void Correct(float ahead, float speedMultiplier, double now);
  // How much of the voyage to replay in a frame of `seconds`, at so many units a second.
  float ReplaySeconds(float seconds, float unitsPerSecond, float speedMultiplier, double now);

  void OnNewRoute();
  void OnStopped();
  void OnStopCall();
  void OnMoveCommand(double now);
  void OnResync() { ForgetLead(), exactAfterCommand = true; }
  void OnForcedStop(double now);
  void OnTeleported(double now, float graceSeconds);
  void SetGrace(double until) { graceEnd = until; }
  bool IsInGrace(double now) const { return now < graceEnd; }

 private:
  void ForgetLead() { lead = 0; }

  bool isEnabled = true;
  Range normal{0.04f, 0.22f, 1.6f}, fast{0.04f, 0.22f, 1.25f};
  float highSpeed = 10;  // the speed multiplier from which `fast` counts

  float lead = 0;
  double leadEnd = 0, graceEnd = 0;
  // Which routes are replayed exactly. Each mark turns into the next one that it waits for.
  bool exactAfterCommand = false;   // the route that the next command brings
  bool exactAfterStop = false;      // the next route
  bool exactAfterTeleport = false;  // the next route
  bool isExact = false;             // the present one
  double exactUntil = 0;            // clicks don't end it before
};
