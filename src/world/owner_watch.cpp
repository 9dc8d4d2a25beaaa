/*
 * Compares the place where an owner's client draws the ship with the server's own record of it.
 * Each tick adds a position to the history, and a report is checked against the entry for its own
 * time, so that delay alone is not taken for an error. Only a deviation that lasts leads to a
 * resync.
 */
#include "world/owner_watch.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "world/ship_route_move.h"

static constexpr double teleportGrace = 0.5;  // the owner hears of the new place meanwhile
static constexpr double oldestReport = 0.5;
static constexpr float highSpeed = 10;  // a speed multiplier that only tests and stones reach

void OwnerWatch::Fields(FieldVisitor& field) {
  field("ownerBehindServerResyncDistance", tolerance);
  field("serverOwnerDriftResyncCooldownSeconds", patience);
  field("ownerReconcileInterval", reconcileInterval);
}

void OwnerWatch::Tick() {
  const double now = NetworkTime();
  const Vec3 position = ship.GetObject().Position();
  history.Add(now, position.XY());
  // A moving ship returns before the cooldown is touched, so the first reconcile after it stops
  // may go out at once.
  if (ship.netMoving || !ship.Owner() || !reconcile.TryBegin(reconcileInterval)) return;
  ship.TargetReconcile(position, ++reconciles);
}

void OwnerWatch::OnReport(Vec2 drawnAt, double reportTime) {
  const double now = NetworkTime();
  const Vec2 position = ship.GetObject().Position().XY();
  // After a teleport the history can be empty; then the present position has to do.
  const Vec2 behind = history.At(reportTime).value_or(position) - drawnAt;
  const Vec2 heading = ship.netMoveDir;
  // Under way only the distance along the heading counts, not a sideways one.
  const bool isInStep =
      ship.netMoving ? std::abs(behind.x * heading.x + behind.y * heading.y) <=
                           Tolerance(std::clamp(now - reportTime, 0.0, oldestReport))
                     : behind.Length() <= std::max(tolerance, ship.ownerReconcileSnapDistance);
  if (isInStep || now < ignoreReportsUntil) {
    lastInStep = now;
  } else if (now - lastInStep >= patience) {
    // Restarting the clock gives the client the full patience again before the next correction.
    lastInStep = now;
    PutRight();
  }
}

float OwnerWatch::Tolerance(double reportAge) const {
  const float least = std::max(tolerance, 0.15f);
  const float most = ship.speedMultiplier >= highSpeed ? 3 * least : 2 * least;
  // An older report is allowed more: 0.35 and 0.1 s at 2 units a second make 0.55, below the
  // normal cap of 0.7.
  const float sailedSince = float(reportAge) * ship.grid->width * ship.CellsPerSecond();
  return std::min(least + sailedSince, most);
}

// Only the ship: a slow line that carried everything around it anew would make the ship late again.
void OwnerWatch::PutRight() {
  if (!ship.Owner()) return;
  ship.TargetPrepareHardResync();
  ship.ForcePositionSync();
  ship.ServerSendCurrentRouteResyncTo(ship.Owner());
}

void OwnerWatch::OnTeleported() {
  // Otherwise positions would be interpolated between the old place and the new.
  history.Clear();
  ignoreReportsUntil = NetworkTime() + teleportGrace;
}
