/*
 * Moves a client's ship along the server's route frame by frame and evens out the difference.
 * OnRoute joins or replaces the route and works out late; Tick then sails, while CatchUp pays off
 * late in small parts. When a route ends or a stop arrives, a rest begins in which Settle spreads
 * the remaining drift, and only after it is an idle ship of another player compared with syncPos.
 * While expectsResync is set, the next accepted message may place the ship at once.
 */
#include "world/ship_replay.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "protocol/ship_route_update_message.h"
#include "world/ship_route_move.h"

static constexpr float lookAhead = 0.6f;  // with less of the route left, the owner asks for more
static constexpr float restAfterRoute = 0.35f, restAfterStopCall = 0.5f;
static constexpr float leastLeap = 0.5f;  // what is nearer to its place gets there by sailing
static constexpr float longestDrift = 1;  // farther off, a ship that was stopped is put in place

void ShipReplay::Fields(FieldVisitor& field) {
  field("remoteIdleSnapDistance", idleSnapDistance);
  helm.Fields(field);
}

void ShipReplay::Tick(float seconds) {
  if (rest > 0) Settle(seconds);
  const bool isOwn = ship.IsLocalPlayer();
  if (route.IsUnderWay()) {
    const double now = ship.GetWorld().time;
    if (isOwn && ship.netMoving && now >= nextLookAhead &&
        route.SecondsLeft(ship.Pace()) < lookAhead) {
      nextLookAhead = now + 1.25;
      helm.AskForRoute(0.2f);
    }
    Sail(seconds + CatchUp(seconds));
  } else if (rest == 0) {
    if (isOwn && ship.netMoving) helm.AskForRoute(0.3f);
    if (!isOwn && !ship.netMoving) RestWhereTold();
  }
}

float ShipReplay::CatchUp(float seconds) {
  const float more = std::clamp(late, -0.25f * seconds, 0.6f * seconds);
  late -= more;
  return more;
}

void ShipReplay::Sail(float seconds) {
  // Read before sailing, since the route may end in this frame.
  ship.lastFacing = Heading();
  const SailingPace pace = ship.Pace();
  while (route.SailToNextCell(seconds, pace)) continue;
  ship.Place(route.Position());
  if (route.IsUnderWay()) return;
  // That the server's ship has arrived too is still on its way.
  Halt(restAfterRoute + float(NetClient::Current().RoundTripTime() / 2));
  // Halt clears drift, so it is set afterwards.
  drift = pace.grid.Center(route.LeftCell()) - route.Position();  // after a route was cut short
}

void ShipReplay::Halt(float restSeconds) {
  route.Stop();
  rest = restSeconds;
  drift = {};
}

// Needs rest above 0. The share grows as rest shrinks, which makes equal parts: a drift of 1 over
// 0.5 seconds, in frames of 0.1, goes by 1/5 of 1, then 1/4 of 0.8, so 0.2 each time.
void ShipReplay::Settle(float seconds) {
  const Vec2 step = drift * std::min(seconds / rest, 1.f);
  if (!route.IsUnderWay()) ship.Place(ship.GetObject().Position().XY() + step);
  drift -= step;
  rest = std::max(rest - seconds, 0.f);
}

void ShipReplay::RestWhereTold() {
  const Vec2 told = ship.syncPos->XY();
  if (Distance(ship.GetObject().Position().XY(), told) > std::max(idleSnapDistance, 1.f))
    ship.Place(told);
}

void ShipReplay::OnRoute(const ShipRouteUpdateMessage& message) {
  helm.OnRouteAnswer();
  if (message.version <= lastVersion) return;
  lastVersion = message.version;
  const float way = Distance(ship.GetObject().Position().XY(), message.serverPos);
  if (std::exchange(expectsResync, false) && way > leastLeap) return StartAtServer(message);

  const auto cells = message.route.Cells();
  if (cells.empty()) return;
  if (!route.IsUnderWay() && cells.back() == ship.CurrentCell()) return;  // it came late
  const SailingPace pace = ship.Pace();
  if (!route.Continue(message.fromCell, cells)) StartHere(message);
  // Both end on the same cell: what the replay has left to sail tells how late it is.
  const double age = std::max(NetworkTime() - message.serverTime, 0.0);
  // What the server had left when it sent this is the rest of its step and the further cells. With
  // 1.3 seconds left here, an age of 0.1, a step of 0.25 at progress 0.2, and 5 cells at 4 a
  // second: 1.3 + 0.1 - 0.2 - 1 = 0.2 late.
  late = route.SecondsLeft(pace) + float(age) - message.stepTime * (1 - message.progressT) -
         float(cells.size() - 1) / pace.cellsPerSecond;
}

// On a route A, B, C, D a ship in B sails on to C. The last cell is left out of the search, so
// that one always remains for cells[0]; the caller has ruled out an empty route.
void ShipReplay::StartHere(const ShipRouteUpdateMessage& message) {
  auto cells = message.route.Cells();
  const Cell here = ship.CurrentCell();
  // The ship may be on the new route already, farther than the server's was.
  if (auto found = std::find(cells.begin(), cells.end() - 1, here); found != cells.end() - 1)
    cells = cells.subspan(size_t(found - cells.begin()) + 1);
  const SailingPace pace = ship.Pace();
  const Vec2 position = ship.GetObject().Position().XY();
  const float firstStep = pace.SecondsBetween(position, pace.grid.Center(cells[0]));
  route.Begin(here, position, cells, std::min(firstStep, 3 * message.stepTime), pace.grid);
  rest = 0;
}

void ShipReplay::StartAtServer(const ShipRouteUpdateMessage& message) {
  expectsResync = false;
  const Vec2 start = message.serverPos;
  ship.Place(start);
  const auto cells = message.route.Cells();
  if (cells.empty()) return;
  route.Begin(message.fromCell, start, cells, message.stepTime * (1 - message.progressT),
              *ship.grid);
  rest = late = 0;
  Sail(float(std::max(NetworkTime() - message.serverTime, 0.0)));
}

void ShipReplay::OnStopCall(Vec2 finalPosition, std::string_view reason, int version) {
  helm.OnRouteAnswer();
  if (version < lastVersion) return;  // it ends an older voyage
  const bool isResync = std::exchange(expectsResync, false);
  if (!isResync && reason.starts_with("route-finished") && route.IsUnderWay()) {
    // The ship is nearly there, and arrives by itself.
    route.EndOn(ship.grid->At(finalPosition));
    ship.netMoving = false;
    rest = restAfterStopCall;
    return;
  }
  Halt(restAfterStopCall);
  const Vec2 way = finalPosition - ship.GetObject().Position().XY();
  if (isResync || way.Length() > longestDrift)
    ship.Place(finalPosition);
  else
    drift = way;
}

// Numbers must rise, and one refused during the grace isn't remembered. While the ship sails or
// rests, the position is ignored unless a resync is expected.
void ShipReplay::OnReconcile(Vec2 position, uint32_t number) {
  if (ship.GetWorld().time < graceEnd || number <= lastReconcile) return;
  lastReconcile = number;
  const bool isIdle = !route.IsUnderWay() && rest == 0 && !ship.netMoving;
  const float distance = Distance(ship.GetObject().Position().XY(), position);
  if (std::exchange(expectsResync, false) ||
      (isIdle && distance > std::max(ship.ownerReconcileSnapDistance, 1.f)))
    ship.Place(position);
}

void ShipReplay::SetGrace(float seconds) { graceEnd = ship.GetWorld().time + seconds; }

void ShipReplay::Reset() {
  Halt(1);
  // Reconciles may count from 1 again after this, while lastVersion stays, so older routes are
  // still refused.
  lastReconcile = 0;
  expectsResync = false;
  helm.Reset();
}
