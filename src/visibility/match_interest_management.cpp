#include "visibility/match_interest_management.h"

#include <algorithm>

#include "net/net_server.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/server_spatial_aoi_grid.h"

static const Registered<MatchInterestManagement> registered;

bool MatchInterestManagement::MayObserve(const NetIdentity& identity,
                                         const Connection& connection) {
  if (LoginSpawnVisibilityGate::Hides(identity)) return connection.Player() == &identity;
  return identity.Group() && InterestManager::MayObserve(identity, connection);
}

void MatchInterestManagement::OnRemoved(NetIdentity& identity) {
  ServerSpatialAoiGrid::Unregister(identity);
}

void MatchInterestManagement::OnGroupChanged(NetIdentity& identity, const Guid& before) {
  for (const Guid& group : {before, identity.Group()})
    if (std::find(changedGroups.begin(), changedGroups.end(), group) == changedGroups.end())
      changedGroups.push_back(group);
}

void MatchInterestManagement::OnLateUpdate() {
  if (changedGroups.empty()) return;
  NetServer& server = NetServer::Current();
  const auto changed = std::exchange(changedGroups, {});
  server.objects.ForEach([&](NetIdentity& identity) {
    if (std::find(changed.begin(), changed.end(), identity.Group()) != changed.end())
      server.RebuildObservers(identity);
  });
}
