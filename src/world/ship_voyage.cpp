/*
 * Sails a route on the server and decides what the clients hear of it and when. Begin stores the
 * route and sends it, Tick then moves the ship each frame, and Stop ends the voyage with a call
 * that carries the final place. Position, interest and route repeats each have a limit of their
 * own, so that a moving ship doesn't send in every frame. Routes and stops carry routeVersion,
 * which puts them in order.
 */
#include "world/ship_voyage.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "protocol/ship_route_update_message.h"
#include "visibility/match_distance_interest_management.h"
#include "world/ship_route_move.h"

// A long frame doesn't carry a ship far: it would leap on every screen.
static constexpr float longestTick = 0.1f;
static constexpr size_t cellsBetweenFullRoutes = 150;
static constexpr float farOff = 1.5f;  // from the place that clients were told

// Few ships repeat their route in the same frame.
static bool TakeHeartbeat(int perFrame) {
  struct Count {
    uint64_t frame = 0;
    int sent = 0;
  };
  static const PerWorld<Count> count;
  const uint64_t frame = World::Current().frame;
  if (count->frame != frame) *count = {frame, 0};
  // With a budget of 4 the first four calls in a frame get true and the fifth false. Only granted
  // calls are counted, and a budget of 0 or less still allows one.
  return count->sent < std::max(perFrame, 1) && ++count->sent;
}

void ShipVoyage::Fields(FieldVisitor& field) {
  field("serverRouteHeartbeatInterval", heartbeatInterval);
  field("serverRouteHeartbeatMaxCells", heartbeatCells);
  field("serverHeartbeatBudgetPerFrame", heartbeatsPerFrame);
  field("aoiRebuildMoveThreshold", interestDistance);
}

// The cells must not be empty, as the first is read here. The ship may lie off the centre of its
// cell, so the first leg is timed from where it really is.
void ShipVoyage::Begin(Cell from, std::span<const Cell> cells) {
  const Vec2 start = ship.GetObject().Position().XY();
  const SailingPace pace = ship.Pace();
  route.Begin(from, start, cells, pace.SecondsBetween(start, pace.grid.Center(cells[0])),
              pace.grid);
  ship.netMoving = true;
  ship.SetHeading(route.Heading());
  TellInterest();
  // The full route goes out below, so the first repeat is due only one interval later.
  heartbeat.Begin(heartbeatInterval);
  SendRoute(PackedRoute::maxCells);
}

void ShipVoyage::Stop(std::string_view reason) {
  route.Stop();
  ship.netMoving = false;
  // Only the synced heading is cleared. SetHeading would wipe lastFacing too, and the resting ship
  // would lose its direction.
  ship.netMoveDir = {};
  SendStop(reason);
}

void ShipVoyage::Tick(float seconds) {
  if (!route.IsUnderWay()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  // The ship's own interval is tested before the shared budget. A ship that the budget refuses has
  // begun its interval anew and tries again after it.
  if (heartbeatInterval > 0 && heartbeat.TryBegin(std::max(heartbeatInterval, 0.1f)) &&
      TakeHeartbeat(heartbeatsPerFrame))
    SendRoute(std::max(heartbeatCells, 16));
  Sail(std::min(seconds, longestTick));
  TellPosition();
  const Vec2 moved = ship.GetObject().Position().XY() - lastInterestPosition;
  if (moved.Length() >= std::max(interestDistance, 0.12f)) TellInterest();
  if (sample)
    ServerSpikeDiagnostics::RecordSample("PlayerMove.Server", sample,
                                         "netId=" + std::to_string(ship.NetId()) +
                                             " moving=" + (route.IsUnderWay() ? "True" : "False"));
}

void ShipVoyage::Sail(float seconds) {
  const size_t before = route.CellsReached();
  // One tick may pass several cells. The pace is asked for again at each, so a change of speed
  // takes effect there.
  while (route.SailToNextCell(seconds, ship.Pace())) {
    ship.Place(route.Position());
    // A waiting target is taken only at a cell just reached. This may change the route or stop the
    // ship, hence the checks that follow.
    ship.helm.TakeWaitingTarget(route.LeftCell());
    if (!ship.netMoving) return;  // that has stopped it
    // From 10 cells reached, an end at 11 is a plain finish and an end at 12 counts as catching
    // up.
    if (!route.IsUnderWay())
      return Stop(route.CellsReached() > before + 1 ? "route-finished-catchup" : "route-finished");
  }
  ship.Place(route.Position());
  ship.SetHeading(route.Heading());
  const size_t reached = route.CellsReached();
  // Going from 149 to 151 cells crosses a multiple of 150 and sends the full route, while going
  // from 140 to 149 doesn't.
  if (reached / cellsBetweenFullRoutes > before / cellsBetweenFullRoutes)
    SendRoute(PackedRoute::maxCells);
}

void ShipVoyage::TellPosition() {
  const Vec3 position = ship.GetObject().Position();
  // When the route has ended, Tick returns early from the next frame on, so the final place must
  // be written now without waiting for the pause.
  const bool isNear = route.IsUnderWay() && (position - ship.syncPos).Length() <= farOff;
  if (!isNear || telling.TryBegin(1)) ship.syncPos = position;
}

void ShipVoyage::TellInterest() {
  lastInterestPosition = ship.GetObject().Position().XY();
  MatchDistanceInterestManagement::NotifyIdentityMoved(*ship.Identity());
}

void ShipVoyage::SendRoute(int maxCells, Connection* receiver, Channel channel) {
  const auto ahead = route.Ahead();
  // Reliable routes get versions 2, 4, 6. An unreliable one sent after 4 carries 3, which ranks
  // below the latest reliable route but above the one before it.
  ShipRouteUpdateMessage message{
      .netId = ship.NetId(),
      .version = channel == Channel::Reliable ? routeVersion += 2 : routeVersion - 1,
      .fromCell = route.LeftCell(),
      .stepTime = route.StepTime(),
      .progressT = route.Progress(),
      .serverTime = NetworkTime(),
      .serverPos = ship.GetObject().Position().XY(),
      .route = PackedRoute(ahead.first(std::min(ahead.size(), size_t(maxCells)))),
  };
  if (receiver)
    receiver->Send(message, channel);
  else
    NetServer::Current().SendToObservers(*ship.Identity(), message);
}

void ShipVoyage::SendStop(std::string_view reason, Connection* receiver) {
  const Vec3 place = ship.GetObject().Position();
  if (receiver)
    ship.RpcStopMove.To(*receiver, place, std::string(reason), routeVersion);
  else
    ship.RpcStopMove(place, std::string(reason), routeVersion);
}
