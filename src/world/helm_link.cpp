/*
 * Sends a client's orders, position reports and questions through the commands of its ship, and
 * remembers what is still unanswered. Tick drives it all: it repeats an order until OnAnswer
 * settles it or its tries run out, and asks for everything after a long frame. A question stays
 * pending until OnRouteAnswer or until answerTime has passed.
 */
#include "world/helm_link.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "world/ship_route_move.h"

static constexpr double answerTime = 1;  // a question without an answer may then be repeated
static constexpr int triesPerOrder = 20;
static constexpr double pauseBetweenTries = 0.1;

void HelmLink::Fields(FieldVisitor& field) {
  field("hitchResyncThresholdSeconds", freezeSeconds);
  field("hitchResyncCooldownSeconds", secondsBetweenFreezes);
  field("ownerDriftReportIntervalSeconds", reportInterval);
  field("ownerSnapDistance", snapDistance);
}

void HelmLink::Tick(float seconds) {
  const double now = ship.GetWorld().time;
  if (order.triesLeft > 0 && now >= order.nextTry) SendOrder();
  if (seconds >= freezeSeconds && now >= lastFreeze + std::max(secondsBetweenFreezes, 0.1f) &&
      (!isWaiting || now >= lastAsked + answerTime)) {
    lastFreeze = now;
    return AskForEverything();  // the ship catches up only now: there's nothing to report yet
  }
  if (now < nextReport || !IsClientReady()) return;
  nextReport = now + std::max(reportInterval, 0.1f);
  ship.CmdReportClientVisualState(ship.GetObject().Position(), NetworkTime());
}

// Repeats carry the number and epoch fixed here. Twenty tries 0.1 seconds apart span about two
// seconds.
void HelmLink::Order(Vec2 target) {
  order = {target, order.number + 1, ship.teleportEpoch, triesPerOrder};
  SendOrder();
}

void HelmLink::SendOrder() {
  --order.triesLeft;
  order.nextTry = ship.GetWorld().time + pauseBetweenTries;
  ship.CmdSetTarget(order.target, order.number, order.epoch);
}

void HelmLink::OnAnswer(uint32_t number, bool accepted, Cell shipIsAt) {
  // Ignores answers to earlier orders and further answers to one already settled.
  if (number != order.number || order.triesLeft == 0) return;
  order.triesLeft = 0;
  // After a refusal, only a resting ship is moved, and only if it is drawn more than snapDistance
  // from the server's cell.
  if (accepted || ship.replay.IsRunning() || ship.netMoving) return;
  const Vec2 there = ship.grid->Center(shipIsAt);
  if (Distance(ship.GetObject().Position().XY(), there) > snapDistance) ship.Place(there);
}

void HelmLink::AskForRoute(float pause) {
  const double now = ship.GetWorld().time;
  // The time limit keeps a lost answer from blocking questions for good.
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
