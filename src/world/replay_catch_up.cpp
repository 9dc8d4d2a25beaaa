/*
 * Turns the server's reports of a lead into a slightly longer or shorter replay time for each
 * frame. A report sets the lead, and the frames use it up until it is gone or too old. Stops,
 * commands, resyncs and teleports set marks that decide which route is replayed without any
 * correction.
 */
#include "world/replay_catch_up.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/fields.h"

static constexpr float slowest = 0.75f;
static constexpr double leadLifetime = 0.3;  // the next report brings a new one

void ReplayCatchUp::Fields(FieldVisitor& field) {
  field("localCatchUpEnabled", isEnabled);
  field("localCatchUpStartDistance", normal.start);
  field("localCatchUpMaxDistance", normal.most);
  field("localCatchUpMaxMultiplier", normal.speedUp);
  field("localCatchUpHighSpeedThreshold", highSpeed);
  field("localCatchUpHighSpeedStartDistance", fast.start);
  field("localCatchUpHighSpeedMaxDistance", fast.most);
  field("localCatchUpHighSpeedMaxMultiplier", fast.speedUp);
}

void ReplayCatchUp::Correct(float ahead, float speedMultiplier, double now) {
  if (!isEnabled || isExact) return;
  // One report can't set more than twice the full range; with the default ranges that is 0.7
  // units.
  const float limit = 2 * std::max(0.35f, RangeAt(speedMultiplier).most);
  lead = IsInGrace(now) ? 0 : std::clamp(ahead, -limit, limit);
  leadEnd = now + leadLifetime;
}

float ReplayCatchUp::ReplaySeconds(float seconds, float unitsPerSecond, float speedMultiplier,
                                   double now) {
  if (IsInGrace(now) || isExact || now > leadEnd) lead = 0;
  const Range& range = RangeAt(speedMultiplier);
  // The floors keep the divisor below above 0, whatever the fields say.
  const float start = std::max(range.start, 0.005f), most = std::max(range.most, start + 0.001f);
  if (std::abs(lead) <= start) return seconds;
  const float strength = std::min((std::abs(lead) - start) / (most - start), 1.f);
  const float speedUp = std::max(range.speedUp, 1.f);
  // With the normal range a lead of 0.13 has strength 0.5. Slowing to 1 / 1.6 would be 0.625,
  // which the floor raises to 0.75, so the factor is 0.875.
  const float full = lead > 0 ? std::max(1 / speedUp, slowest) : speedUp;
  const float factor = 1 + (full - 1) * strength;
  const float left = lead + unitsPerSecond * (factor - 1) * seconds;
  // A changed sign means that the gap was passed within this frame.
  lead = left * lead > 0 ? left : 0;
  return seconds * factor;
}

void ReplayCatchUp::OnNewRoute() {
  ForgetLead();
  // Without a waiting mark, exactness stays as it was.
  if (!exactAfterTeleport && !exactAfterStop) return;
  exactAfterTeleport = exactAfterStop = false;
  isExact = true;
}

void ReplayCatchUp::OnStopped() {
  ForgetLead();
  exactAfterStop = true;
  isExact = false;
}

void ReplayCatchUp::OnStopCall() {
  ForgetLead();
  isExact = false;
}

void ReplayCatchUp::OnMoveCommand(double now) {
  // After a resync the first command hands its mark on, so that the route it brings is exact.
  if (std::exchange(exactAfterCommand, false)) {
    exactAfterStop = true;
    ForgetLead();
  } else if (isExact && !exactAfterStop && !exactAfterTeleport && now >= exactUntil) {
    isExact = false;
    ForgetLead();
  }
}

void ReplayCatchUp::OnForcedStop(double now) {
  ForgetLead();
  graceEnd = now + 0.07;
  exactAfterCommand = exactAfterStop = isExact = false;
  exactUntil = 0;
}

void ReplayCatchUp::OnTeleported(double now, float graceSeconds) {
  // This comes first because it resets the grace and the exact time that are set next. With 0.1 s
  // of grace, clicks can't end exactness for 0.3 s.
  OnForcedStop(now);
  graceEnd = now + std::max(graceSeconds, 0.05f);
  exactAfterTeleport = true;
  exactUntil = now + std::max(3 * graceSeconds, 0.15f);
}
