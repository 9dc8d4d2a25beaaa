/*
 * Brings a moving ship to a halt: it first tries a short parking move and waits for its end frame
 * by frame, at most 1.25 units of world time.
 */
#include "player/come_to_rest.h"

#include "engine/world.h"
#include "world/ship_route_move.h"

static constexpr double longestParking = 1.25;
static constexpr int nearestParkingPlace = 1, farthestParkingPlace = 4;  // cells away

Routine ComeToRest(ShipRouteMove& ship) {
  if (!ship.IsMovingForVisual()) co_return;
  if (ship.ServerTryStartParkingMove(nearestParkingPlace, farthestParkingPlace)) {
    const double deadline = ship.GetWorld().time + longestParking;
    while (ship.IsMovingForVisual() && ship.GetWorld().time < deadline) co_await NextFrame{};
  }
  // Reached while moving if no parking move began or time ran out.
  if (ship.IsMovingForVisual()) ship.ForceStopAllMovement();
}
