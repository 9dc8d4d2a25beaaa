/*
 * Lets players see whatever shares their group, without regard to distance. Changes of group only
 * queue objects, and the queue is worked off in OnLateUpdate.
 */
#include "visibility/match_interest_management.h"

#include "net/net_server.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/observer_rebuild_queue.h"
#include "visibility/server_spatial_aoi_grid.h"

static const Registered<MatchInterestManagement> registered;

bool MatchInterestManagement::MayObserve(const NetIdentity& identity,
                                         const Connection& connection) {
  // A hidden object is left to its own player.
  if (LoginSpawnVisibilityGate::Hides(identity)) return connection.Player() == &identity;
  return identity.Group() && InterestManager::MayObserve(identity, connection);
}

void MatchInterestManagement::OnRemoved(NetIdentity& identity) {
  ServerSpatialAoiGrid::Unregister(identity);
}

void MatchInterestManagement::OnGroupChanged(NetIdentity& identity, const Guid& before) {
  // Both groups are affected: the old one loses sight of the object and the new one gains it.
  NetServer::Current().objects.ForEach([&](NetIdentity& other) {
    if (other.Group() == before || other.Group() == identity.Group())
      ObserverRebuildQueue::Enqueue(other);
  });
}

void MatchInterestManagement::OnLateUpdate() { ObserverRebuildQueue::Process(); }
