#include "world/owner_watch.h"

#include <algorithm>

#include "engine/fields.h"
#include "net/net_identity.h"
#include "server/server_manager.h"
#include "server/server_spatial_aoi_grid.h"
#include "world/ship_route_move.h"

static constexpr double teleportGrace = 0.5;  // the owner hears of the new place meanwhile
static constexpr double oldestReport = 0.5;

void OwnerWatch::Fields(FieldVisitor& field) {
  field("ownerBehindServerResyncDistance", tolerance);
  field("serverOwnerDriftResyncCooldownSeconds", secondsBetweenCorrections);
  field("ownerReconcileInterval", reconcileInterval);
}

void OwnerWatch::Tick() {
  const double now = NetworkTime();
  const Vec3 position = ship.GetObject().Position();
  history.Add(now, position.XY());
  if (ship.netMoving || !ship.Owner() || now < nextReconcile) return;
  nextReconcile = now + reconcileInterval;
  ship.TargetReconcile(position, ++reconciles);
}

void OwnerWatch::OnReport(Vec2 drawnAt, double reportTime) {
  const double now = NetworkTime();
  if (now < ignoreReportsUntil) return;
  const Vec2 position = ship.GetObject().Position().XY();
  const Vec2 behind = history.At(reportTime).value_or(position) - drawnAt;
  if (!ship.netMoving) {
    if (behind.Length() > std::max(tolerance, ship.ownerReconcileSnapDistance)) PutRightSometimes();
    return;
  }
  const Vec2 heading = ship.netMoveDir;
  const float ahead = -(behind.x * heading.x + behind.y * heading.y);
  if (std::abs(ahead) > std::max(ship.replay.catchUp.RangeAt(ship.speedMultiplier).start, 0.01f))
    ship.TargetApplyOwnerDriftCorrection(ahead, ship.voyage.RouteVersion());
  if (std::abs(ahead) > Tolerance(std::clamp(now - reportTime, 0.0, oldestReport)))
    PutRightSometimes();
}

float OwnerWatch::Tolerance(double reportAge) const {
  const float least = std::max(tolerance, 0.15f);
  const float most = ship.replay.catchUp.IsHighSpeed(ship.speedMultiplier) ? 3 * least : 2 * least;
  const float sailedSince = float(reportAge) * ship.grid->width * ship.CellsPerSecond();
  return std::min(least + sailedSince, most);
}

void OwnerWatch::PutRightSometimes() {
  if (NetworkTime() < nextCorrection) return;
  nextCorrection = NetworkTime() + std::max(secondsBetweenCorrections, 0.1f);
  PutRight();
}

void OwnerWatch::PutRight() {
  if (!ship.Owner()) return;
  ship.TargetPrepareHardResync();
  ship.ForcePositionSync();
  if (ServerManager* server = ServerManager::Instance()) {
    ServerSpatialAoiGrid::UpdateCell(*ship.Identity());
    server->ForceLocalizedAoiRebuild(*ship.Identity());
    server->ForceFullResync(*ship.Identity());
  }
  ship.ServerSendCurrentRouteResync();
}

void OwnerWatch::OnTeleported() {
  history.Clear();
  ignoreReportsUntil = NetworkTime() + teleportGrace;
}
