#include "visibility/world_resync.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "protocol/login_messages.h"
#include "visibility/match_distance_interest_management.h"
#include "visibility/server_spatial_aoi_grid.h"
#include "world/ship_route_move.h"

static constexpr double pauseBetweenRequests = 1;
static constexpr int routesPerFrame = 8;

static float RangeOf(const NetIdentity& center) {
  const auto* byDistance =
      dynamic_cast<MatchDistanceInterestManagement*>(&NetServer::Current().Interest());
  return byDistance ? float(std::max(byDistance->GetNetworkRange(center), 1)) : 11;
}

static bool IsNear(const NetIdentity& center, const NetIdentity& other, float range) {
  const Vec3 way = other.GetObject().Position() - center.GetObject().Position();
  return other.Group() == center.Group() && other.GetObject().IsActive() && way.Length() <= range;
}

// The objects that a player there can see, and at last the centre. None outside of all maps.
static std::vector<Ref<NetIdentity>> ObjectsAround(NetIdentity& center) {
  std::vector<Ref<NetIdentity>> found;
  if (!center.NetId() || !center.Group()) return found;
  const float range = RangeOf(center);
  for (NetIdentity* other : ServerSpatialAoiGrid::GetNearby(center.GetObject().Position(), range))
    if (other != &center && IsNear(center, *other, range)) found.push_back(*other);
  found.push_back(center);
  return found;
}

void WorldResync::RebuildAround(NetIdentity& center) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  ServerSpatialAoiGrid::Register(center);
  if (!center.NetId() || !center.Group()) return;
  const double now = World::Current().time;
  while (!recentRebuilds.empty() && now - recentRebuilds.front().first >= leastRebuildInterval)
    recentRebuilds.pop_front();
  const uint32_t id = center.NetId();
  const auto isAroundIt = [id](const auto& rebuild) { return rebuild.second == id; };
  if (std::any_of(recentRebuilds.begin(), recentRebuilds.end(), isAroundIt)) return;
  recentRebuilds.emplace_back(now, id);
  if (std::any_of(rebuilds.begin(), rebuilds.end(),
                  [id](const Rebuild& rebuild) { return rebuild.center == id; }))
    return;
  rebuilds.push_back({id, ObjectsAround(center)});
  const size_t count = rebuilds.back().targets.size();
  ServerSpikeDiagnostics::RecordAoiRebuildMs(
      sample, Concat("center=", id, " targets=", count, " match=", center.Group().ToText()),
      int(count));
}

void WorldResync::ResyncAround(NetIdentity& center) {
  for (const auto& object : ObjectsAround(center))
    if (std::find(resyncs.begin(), resyncs.end(), object) == resyncs.end())
      resyncs.push_back(object);
}

void WorldResync::OnRequest(Connection& client) {
  const double now = World::Current().time;
  const auto last = lastRequests.find(client.id);
  if (!client.Player() || (last != lastRequests.end() && now - last->second < pauseBetweenRequests))
    return;
  lastRequests[client.id] = now;
  if (std::find(requests.begin(), requests.end(), &client) != requests.end()) return;
  requests.push_back(client);
  client.Send(LoadingProgressMessage{0.45f, "Catching up..."});
}

void WorldResync::Forget(const Connection& client) { lastRequests.erase(client.id); }

static void RepeatRoute(NetIdentity& identity) {
  auto* ship = identity.Get<ShipRouteMove>();
  if (!ship) return;
  ship->ForcePositionSync();
  ship->ServerSendCurrentRouteResync();
}

void WorldResync::AnswerRequests(int most) {
  for (; most > 0 && !requests.empty(); --most) {
    const auto client = requests.front();
    requests.pop_front();
    NetIdentity* ship = client ? client->Player() : nullptr;
    if (!ship) continue;
    RebuildAround(*ship);
    ResyncAround(*ship);
    RepeatRoute(*ship);
    client->Send(LoadingProgressMessage{0.5f, "Catching up..."});
    client->Send(PlayerDataReadyMessage{});
  }
}

void WorldResync::RebuildObservers(int most) {
  if (rebuilds.empty()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  int processed = 0;
  while (processed < most && !rebuilds.empty()) {
    Rebuild rebuild = std::move(rebuilds.front());
    rebuilds.pop_front();
    for (; processed < most && !rebuild.targets.empty(); ++processed) {
      if (const auto& target = rebuild.targets.back())
        NetServer::Current().RebuildObservers(*target);
      rebuild.targets.pop_back();
    }
    // The others have their turn before the rest.
    if (!rebuild.targets.empty()) rebuilds.push_back(std::move(rebuild));
  }
  ServerSpikeDiagnostics::RecordAoiRebuildMs(
      sample, Concat("processed=", processed, " remaining=", rebuilds.size()), processed);
}

void WorldResync::ResyncObjects(int most, double milliseconds) {
  if (resyncs.empty()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  const Stopwatch watch;
  int processed = 0;
  while (!resyncs.empty() && processed < most && watch.Milliseconds() <= milliseconds) {
    const auto object = resyncs.front();
    resyncs.pop_front();
    if (!object) continue;
    RepeatRoute(*object);
    NetServer::Current().RebuildObservers(*object, true);
    ++processed;
  }
  ServerSpikeDiagnostics::RecordFullResyncMs(
      sample, Concat("processed=", processed, " remaining=", resyncs.size()), processed);
}

Routine WorldResync::ShowWorld(Ref<Connection> client, Ref<NetIdentity> ship, bool isFirst) {
  if (!client || !ship) co_return;
  RebuildAround(*ship);
  co_await NextFrame{};
  if (!client || !ship) co_return;
  const auto* mover = ship->Get<ShipRouteMove>();
  if (!isFirst && mover && mover->netMoving) co_return;
  ResyncAround(*ship);
  co_await NextFrame{};
  if (client && ship) co_await SendRoutesAround(client, ship);
}

Routine WorldResync::SendRoutesAround(Ref<Connection> client, Ref<NetIdentity> ship) {
  const auto objects = ObjectsAround(*ship);
  int sent = 0;
  for (const auto& object : objects) {
    if (!client) co_return;
    auto* mover = object ? object->Get<ShipRouteMove>() : nullptr;
    if (!mover) continue;
    mover->ServerSendCurrentRouteResyncTo(client.Get());
    if (++sent % routesPerFrame == 0) co_await NextFrame{};
  }
}
