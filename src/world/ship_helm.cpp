/*
 * Decides whether a ship follows an order, and finds the way for it. An owner's order runs from
 * OnOwnerOrder through Obey, which checks the lock and the rate, to SailTo, which picks a cell and
 * lets the voyage begin the route found. Park enters at SailTo, so it doesn't count as a click.
 * With turnsAtCellsOnly, a target given under way is held until TakeWaitingTarget is called.
 */
#include "world/ship_helm.h"

#include <algorithm>
#include <array>

#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/per_world.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "net/connection.h"
#include "protocol/ship_route_update_message.h"
#include "world/cell_search.h"
#include "world/grid_pathfinder.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

void ShipHelm::Fields(FieldVisitor& field) {
  field("serverAcceptCommandsPerSecond", ordersPerSecond);
  field("disconnectOnExtremeSpam", disconnectOnExtremeSpam);
  field("spamStrikeLimit", spamStrikeLimit);
  field("applyNewTargetOnlyAtCellBoundary", turnsAtCellsOnly);
}

void ShipHelm::OnOwnerOrder(Vec2 target, uint32_t number) {
  // After order 7, a 6 is dropped, another 7 only gets the stored answer again, and an 8 is
  // obeyed. As lastOrder starts at 0, the first order needs a higher number.
  if (number < lastOrder) return;
  if (std::exchange(lastOrder, number) != number) isAccepted = Obey(target);
  // What is sent reliably may have to wait for a lost packet, but the ship shall turn at once.
  if (ship.netMoving)
    ship.voyage.SendRoute(PackedRoute::maxCells, ship.Owner(), Channel::Unreliable);
  const Cell cell = ship.CurrentCell();
  ship.TargetAck(number, isAccepted, cell.x, cell.y);
}

bool ShipHelm::Obey(Vec2 target) {
  const bool isLocked = IsLocked();
  if (isLocked && ship.voyage.Route().IsUnderWay()) ship.StopMove_Server("dead-or-nimba");
  return !isLocked && MayOrder() && SailTo(target);
}

// At 5 orders a second, 8 in each window make 3 strikes, and the next window takes 2 off: the
// count ends the first at 3, grows by 1 a window and reaches 60 in the 58th. A window opens with
// an order, not by time, so a long pause still takes off only 2.
bool ShipHelm::MayOrder() {
  const double now = NetworkTime();
  if (now >= windowStart + 1) {
    windowStart = now;
    ordersInWindow = 0;
    spamStrikes = std::max(spamStrikes - 2, 0);
  }
  if (++ordersInWindow <= ordersPerSecond || ordersPerSecond <= 0) return true;
  if (++spamStrikes >= spamStrikeLimit && disconnectOnExtremeSpam) ship.Owner()->Close();
  return false;
}

bool ShipHelm::SailTo(Vec2 target) {
  const Cell from = ship.CurrentCell(), to = ship.sea.NearestCell(*ship.grid, target);
  if (ServerGridPathfinder::IsBlocked(ship.grid.Get(), ship.GetSeaBounds(), to)) return false;
  if (turnsAtCellsOnly && ship.voyage.Route().IsUnderWay()) {
    waitingTarget = to;
    return true;
  }
  if (to == from) {
    ship.StopMove_Server("target-same");
    return true;
  }
  return SailTo(from, to);
}

bool ShipHelm::SailTo(Cell from, Cell target) {
  const SailingRoute& current = ship.voyage.Route();
  if (current.IsUnderWay() && current.Ahead().back() == target) return true;
  if (ship.CellsPerSecond() < ship.speedMinimum) {
    ship.StopMove_Server("speed-below-minimum");
    return false;
  }

  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  ServerSpikeDiagnostics::RecordPlayerRoute();
  static const PerWorld<std::vector<Cell>> cells;
  // A way of 40 steps gets the limit 256, one of 300 gets 428. If no route is found, the old one
  // goes on.
  const int maxSteps = std::max(StepsBetween(from, target) + 128, 256);
  const bool found = ServerGridPathfinder::TryBuildRoute(
      ship.grid.Get(), ship.GetSeaBounds(), from, target, current.PreviousCell(), *cells, maxSteps);
  if (found) ship.voyage.Begin(from, *cells);
  ServerSpikeDiagnostics::RecordPlayerRouteMs(sample);
  return found;
}

void ShipHelm::TakeWaitingTarget(Cell reached) {
  if (!waitingTarget) return;
  const Cell target = *std::exchange(waitingTarget, {});
  if (target == reached)
    ship.StopMove_Server("pending-target-same");
  else
    SailTo(reached, target);
}

bool ShipHelm::Park(int cells, int maxSearchRadius) {
  if (!ship.voyage.Route().IsUnderWay()) return false;
  if (IsLocked()) {
    ship.StopMove_Server("dead-or-nimba-parking");
    return false;
  }
  const Vec2 heading = ship.voyage.Route().Heading();
  const Cell here = ship.CurrentCell();
  const Vec2 center = ship.grid->Center(here);
  std::array<Cell, 4> steps{{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}};
  // Sorted by how far each step points along the heading, least first: astern, then the sides,
  // then ahead.
  std::stable_sort(steps.begin(), steps.end(), [&](Cell a, Cell b) {
    const Vec2 toA = ship.grid->Center(here + a) - center;
    const Vec2 toB = ship.grid->Center(here + b) - center;
    return toA.x * heading.x + toA.y * heading.y < toB.x * heading.x + toB.y * heading.y;
  });
  const int nearest = std::max(cells, 1);
  // Cells 2 and radius 4 try the distances 2, 3 and 4. At the border a target may be drawn back to
  // the ship's own cell, which stops it there and counts as success.
  for (int distance = nearest; distance <= std::max(maxSearchRadius, nearest); ++distance)
    for (Cell step : steps)
      if (SailTo(ship.grid->Center(here + Cell{step.x * distance, step.y * distance}))) return true;
  return false;
}

bool ShipHelm::IsLocked() const {
  const auto* health = ship.Get<PlayerHealth>();
  if (health && health->isDead) return true;
  const auto* map = ship.Get<MapZoneManager>();
  return map && map->IsInDeathZone();
}
