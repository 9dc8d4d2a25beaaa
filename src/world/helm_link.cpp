#include "world/helm_link.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "world/ship_route_move.h"

static constexpr double answerTime = 1;  // a question without an answer may then be repeated
static constexpr double reliableClickTime = 1.5;
static constexpr double longRoundTrip = 0.2;  // such lines lose packets, and with them clicks

void HelmLink::Fields(FieldVisitor& field) {
  field("hitchResyncThresholdSeconds", freezeSeconds);
  field("hitchResyncCooldownSeconds", secondsBetweenFreezes);
  field("ownerDriftReportIntervalSeconds", reportInterval);
  field("ownerSnapDistance", snapDistance);
}

void HelmLink::Tick(float seconds) {
  const double now = ship.GetWorld().time;
  if (seconds >= freezeSeconds && now >= lastFreeze + std::max(secondsBetweenFreezes, 0.1f) &&
      (!isWaiting || now >= lastAsked + answerTime)) {
    lastFreeze = now;
    return AskForEverything();  // the ship catches up only now: there's nothing to report yet
  }
  if (now < nextReport || !IsClientReady()) return;
  nextReport = now + std::max(reportInterval, 0.1f);
  ship.CmdReportClientVisualState(ship.GetObject().Position(), NetworkTime());
}

uint32_t HelmLink::NextNumber() {
  if (++lastNumber == 0) ++lastNumber;
  return lastNumber;
}

void HelmLink::OnAnswer(uint32_t number, bool accepted, Cell shipIsAt) {
  if (number <= lastAnswered) return;
  lastAnswered = number;
  if (accepted || number < lastNumber || ship.replay.IsRunning() || ship.netMoving) return;
  const Vec2 there = ship.grid->Center(shipIsAt);
  if (Distance(ship.GetObject().Position().XY(), there) > snapDistance) ship.Place(there);
}

void HelmLink::AskForRoute(float pause) {
  const double now = ship.GetWorld().time;
  if (now > lastAsked + pause && (!isWaiting || now >= lastAsked + answerTime)) Ask();
}

void HelmLink::AskForEverything() {
  if (!IsClientReady()) return;
  ship.replay.ExpectResync();
  Ask();
}

void HelmLink::Ask() {
  ship.CmdRequestResync();
  lastAsked = ship.GetWorld().time;
  isWaiting = true;
}

void HelmLink::UseReliableClicks() { reliableUntil = ship.GetWorld().time + reliableClickTime; }
bool HelmLink::AreClicksReliable() const {
  return ship.GetWorld().time <= reliableUntil ||
         NetClient::Current().RoundTripTime() > longRoundTrip;
}

void HelmLink::Reset() {
  lastNumber = lastAnswered = 0;
  isWaiting = false;
}
