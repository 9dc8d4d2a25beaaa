/*
 * Decides which connections see an object, by group and by distance from their player's ship.
 * Objects enter and leave the bookkeeping through OnSpawned, OnGroupChanged and OnRemoved. OnMoved
 * and OnGroupChanged put objects into ObserverRebuildQueue; OnLateUpdate works that off and then
 * lets Sweep visit some of the rest. Both end in Rebuild, which reads the lookouts, copies of each
 * player's position, range and connection that must be refreshed before use.
 */
#include "visibility/match_distance_interest_management.h"

#include <algorithm>
#include <cmath>

#include "engine/clock.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/observer_rebuild_queue.h"
#include "visibility/server_spatial_aoi_grid.h"

static const Registered<MatchDistanceInterestManagement> registered;

void MatchDistanceInterestManagement::Fields(FieldVisitor& field) {
  field("visRange", visRange);
  field("preloadRangeExtra", preloadRangeExtra);
  field("useCustomObserverRange", useCustomObserverRange);
  field("customObserverRangeHardCap", customObserverRangeHardCap);
  field("useEllipticalVision", useEllipticalVision);
  field("visionYRatio", visionYRatio);
  field("rebuildInterval", rebuildInterval);
  field("roundRobinPeriodSeconds", roundRobinPeriodSeconds);
  field("lateUpdateBudgetMs", lateUpdateBudgetMs);
  field("periodicRebuildEnabled", periodicRebuildEnabled);
  field("periodicRebuildBudgetPerFrame", periodicRebuildBudgetPerFrame);
  field("movedRebuildCooldown", movedRebuildCooldown);
  field("movedRebuildCellSize", movedRebuildCellSize);
}

// An own range of 0 means that the ship has none. With the cap at 24, an own range of 30 becomes
// 24, and a negative one becomes 1.
int MatchDistanceInterestManagement::GetVisRange(const NetIdentity& player) const {
  const int own = player.visionRange;
  return useCustomObserverRange && own ? std::max(std::min(own, customObserverRangeHardCap), 1)
                                       : visRange;
}

int MatchDistanceInterestManagement::GetNetworkRange(const NetIdentity& player) const {
  return GetVisRange(player) + std::max(preloadRangeExtra, 0);
}

// In the ellipse, z does not count. At range 13 and ratio 0.72 it reaches 13 sideways but 9.36 up
// and down, so a target 10 to the side is inside and one 10 above is not. The border itself is
// outside.
bool MatchDistanceInterestManagement::IsInsideVision(Vec3 observer, Vec3 target,
                                                     float range) const {
  const Vec3 way = target - observer;
  if (!useEllipticalVision) return way.x * way.x + way.y * way.y + way.z * way.z < range * range;
  const float width = std::max(range, 0.01f);
  const float height = std::max(std::clamp(visionYRatio, 0.1f, 1.0f) * range, 0.01f);
  return way.x * way.x / (width * width) + way.y * way.y / (height * height) < 1;
}

// Answers for a single pair what Rebuild works out for all players. A hidden object is seen by its
// own player alone, and a connection without a player sees nothing.
bool MatchDistanceInterestManagement::MayObserve(const NetIdentity& identity,
                                                 const Connection& connection) {
  const NetIdentity* player = connection.Player();
  if (!player || LoginSpawnVisibilityGate::Hides(identity)) return player == &identity;
  return identity.Group() && player->Group() == identity.Group() &&
         (identity.isSeenFromAfar ||
          IsInsideVision(player->GetObject().Position(), identity.GetObject().Position(),
                         float(GetNetworkRange(*player))));
}

void MatchDistanceInterestManagement::Rebuild(NetIdentity& identity, ObserverSet& observers) {
  if (!identity.Group() || LoginSpawnVisibilityGate::Hides(identity)) return;
  const auto found = lookouts.find(identity.Group());
  if (found == lookouts.end()) return;
  // During OnLateUpdate all lookouts are already up to date; at any other time this group has to
  // be refreshed for each call.
  if (!areLookoutsFresh) Refresh(found->second);
  const Vec3 target = identity.GetObject().Position();
  for (const Lookout& lookout : found->second) {
    // Most are too far away, which is cheaper to see than whether they are near enough.
    const Vec3 way = target - lookout.position;
    // Ellipse and sphere both fit into the square of the range, so this quick test rejects nothing
    // that the exact one would accept.
    const bool isNear = std::max(std::abs(way.x), std::abs(way.y)) < lookout.range &&
                        IsInsideVision(lookout.position, target, lookout.range);
    if ((isNear || identity.isSeenFromAfar) && lookout.connection)
      observers.Add(*lookout.connection);
  }
}

void MatchDistanceInterestManagement::Refresh(std::vector<Lookout>& players) const {
  for (Lookout& lookout : players) {
    // Rebuild passes over a lookout without a connection, so it can stay listed until its object
    // leaves the group.
    lookout.connection = lookout.player->IsAlive() ? lookout.player->Owner() : nullptr;
    lookout.position = lookout.player->GetObject().Position();
    lookout.range = float(GetNetworkRange(*lookout.player));
  }
}

void MatchDistanceInterestManagement::OnSpawned(NetIdentity& identity) {
  ServerSpatialAoiGrid::Register(identity);
  Entry& entry = entries[identity.NetId()];
  // The entry is filled before Join, which reads its identity and keeps its address. Elements of
  // an unordered_map stay where they are when it grows, so that address lasts until the entry is
  // erased.
  entry = {&identity, MovedCell(identity)};
  if (identity.Group()) Join(entry);
}

void MatchDistanceInterestManagement::OnRemoved(NetIdentity& identity) {
  ServerSpatialAoiGrid::Unregister(identity);
  const auto found = entries.find(identity.NetId());
  if (found == entries.end()) return;
  // This has to come before the erasing, as tracked points to the entry.
  if (identity.Group()) Leave(found->second, identity.Group());
  entries.erase(found);
}

void MatchDistanceInterestManagement::OnGroupChanged(NetIdentity& identity, const Guid& before) {
  const auto found = entries.find(identity.NetId());
  if (found == entries.end()) return;
  // The identity already carries its new group, so the old one has to be passed in.
  if (before) Leave(found->second, before);
  if (identity.Group()) Join(found->second);
  ObserverRebuildQueue::Enqueue(identity);
}

void MatchDistanceInterestManagement::Join(Entry& entry) {
  entry.place = tracked.size();
  tracked.push_back(&entry);
  if (entry.identity->Owner()) lookouts[entry.identity->Group()].push_back({entry.identity});
}

void MatchDistanceInterestManagement::Leave(Entry& entry, const Guid& group) {
  // The last entry fills the gap, which saves moving the others: if place 1 of 4 leaves, the entry
  // from place 3 goes there and learns its new place. If the leaving entry is itself the last, it
  // is just removed.
  tracked[entry.place] = tracked.back();
  tracked[entry.place]->place = entry.place;
  tracked.pop_back();
  // Ships whose player has left have no owner any more, but had one when they joined.
  if (const auto found = lookouts.find(group); found != lookouts.end())
    std::erase_if(found->second,
                  [&](const Lookout& lookout) { return lookout.player == entry.identity; });
}

void MatchDistanceInterestManagement::OnReset() {
  entries.clear(), tracked.clear(), lookouts.clear();
  cursor = 0;
}

Cell MatchDistanceInterestManagement::MovedCell(const NetIdentity& identity) const {
  const Vec3 position = identity.GetObject().Position();
  const float size = std::max(movedRebuildCellSize, 0.25f);
  // Rounding down keeps the cells on both sides of zero apart: with size 3, x = 0.5 is in cell 0
  // and x = -0.5 in cell -1.
  return {ToInteger<int32_t>(std::floor(position.x / size)),
          ToInteger<int32_t>(std::floor(position.y / size))};
}

void MatchDistanceInterestManagement::NotifyIdentityMoved(NetIdentity& identity) {
  // The grid is kept up to date under any manager; only the rebuilding is particular to this one.
  ServerSpatialAoiGrid::UpdateCell(identity);
  InterestManager& interest = NetServer::Current().Interest();
  if (auto* own = dynamic_cast<MatchDistanceInterestManagement*>(&interest)) own->OnMoved(identity);
}

void MatchDistanceInterestManagement::OnMoved(NetIdentity& identity) {
  const auto found = entries.find(identity.NetId());
  if (found == entries.end()) return;
  Entry& entry = found->second;
  const Cell cell = MovedCell(identity);
  // The cooldown starts only when the cell differs. If it still runs, the old cell is kept, so a
  // later notice tries again.
  if (cell == entry.cell || !entry.moved.TryBegin(std::max(movedRebuildCooldown, 0.01f))) return;
  entry.cell = cell;
  ObserverRebuildQueue::Enqueue(identity);
}

void MatchDistanceInterestManagement::OnLateUpdate() {
  if (!IsServerActive()) return;
  // Refreshing once up front serves all rebuilds of this frame. The flag has to fall again at the
  // end, because ships move on before the next one.
  for (auto& [group, players] : lookouts) Refresh(players);
  areLookoutsFresh = true;
  ObserverRebuildQueue::Process();
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  if (!tracked.empty()) Sweep();
  areLookoutsFresh = false;
  ServerSpikeDiagnostics::RecordAoiRebuildMs(sample);
}

// Looks after so many objects that each has its turn once per period, as far as time allows.
void MatchDistanceInterestManagement::Sweep() {
  // Without periodic rebuilds, one object is still wanted per frame, within this smallest budget.
  float budget = 0.25f;  // milliseconds
  double wanted = 1;
  if (periodicRebuildEnabled) {
    const float allowed = 1.5f * float(std::max(periodicRebuildBudgetPerFrame, 1)) / 24;
    budget = std::max(std::min(lateUpdateBudgetMs, std::clamp(allowed, 0.25f, 6.0f)), 0.25f);
    const float period =
        std::max(rebuildInterval > 0 ? rebuildInterval : roundRobinPeriodSeconds, 0.05f);
    // With 600 objects, a frame of 0.02 s and a period of 1 s, 12 visits are wanted and up to 24
    // are made if time is left.
    wanted = std::max(std::ceil(double(tracked.size()) * GetWorld().deltaTime / period), 1.0);
  }
  const double most = std::min(double(tracked.size()), 2 * wanted);
  Stopwatch watch;
  for (int visited = 1; visited <= most && !tracked.empty(); ++visited) {
    // Starting over at the end gives all tracked objects their turn, and also catches a list that
    // has become shorter.
    if (cursor >= tracked.size()) cursor = 0;
    const Entry& entry = *tracked[cursor++];
    if (entry.moved.IsRunning()) continue;  // the queue has just seen to it, or will
    NetServer::Current().RebuildObservers(*entry.identity);
    const double spent = watch.Milliseconds();
    // Past the wanted number the plain budget ends the sweep; before that, only twice the budget
    // does.
    if (spent > 2 * budget || (visited >= wanted && spent > budget)) break;
  }
}
