/*
 * Brings clients up to date on request, through two queues that are worked off in each update. A
 * request waits until AnswerRequests queues the observers around the player's ship for a rebuild
 * and lists the objects there in an Answer. RepeatObjects then sends the state of those objects
 * one by one, within a count and a time budget. Clients and objects may vanish while they wait, so
 * each reference is checked when its turn comes.
 */
#include "visibility/world_resync.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"
#include "visibility/match_distance_interest_management.h"
#include "visibility/observer_rebuild_queue.h"
#include "visibility/server_spatial_aoi_grid.h"

static const Registered<WorldResync> registered;
static constexpr double pauseBetweenRequests = 1;
static constexpr int requestsPerFrame = 4, repeatsPerFrame = 24;
static constexpr double repeatBudgetMs = 1.25;

// Falls back to 11 when the server runs another kind of interest management; a configured range
// counts as at least 1.
static float RangeOf(const NetIdentity& center) {
  const auto* byDistance =
      dynamic_cast<MatchDistanceInterestManagement*>(&NetServer::Current().Interest());
  return byDistance ? float(std::max(byDistance->GetNetworkRange(center), 1)) : 11;
}

// Narrows down what the grid returns, which includes other maps and the far corners of squares.
static bool IsNear(const NetIdentity& center, const NetIdentity& other, float range) {
  const Vec3 way = other.GetObject().Position() - center.GetObject().Position();
  return other.Group() == center.Group() && other.GetObject().IsActive() && way.Length() <= range;
}

// The centre and the objects that a player there can see. None outside of all maps.
static std::vector<Ref<NetIdentity>> ObjectsAround(NetIdentity& center) {
  std::vector<Ref<NetIdentity>> found;
  if (!center.NetId() || !center.Group()) return found;
  // The centre goes in first and RepeatObjects takes from the back, so the player's own ship is
  // repeated last.
  found.push_back(center);
  const float range = RangeOf(center);
  for (NetIdentity* other : ServerSpatialAoiGrid::GetNearby(center.GetObject().Position(), range))
    if (other != &center && IsNear(center, *other, range)) found.push_back(*other);
  return found;
}

void WorldResync::RebuildAround(NetIdentity& center) {
  // Files the centre under its present square first, so that searches around other objects find it
  // here too.
  ServerSpatialAoiGrid::Register(center);
  for (const auto& object : ObjectsAround(center)) ObserverRebuildQueue::Enqueue(*object);
}

void WorldResync::OnStart() {
  NetServer::Current().Handle<ResyncRequestMessage>(
      *this, [this](Connection& client, ResyncRequestMessage&) {
        // A client still in either queue is turned away before its cooldown is looked at.
        if (IsWaiting(client) || !client.cooldowns["resync"].TryBegin(pauseBetweenRequests)) return;
        requests.push_back(client);
        client.Send(LoadingProgressMessage{0.45f, "Catching up..."});
      });
}

void WorldResync::OnUpdate() {
  AnswerRequests();
  RepeatObjects();
}

bool WorldResync::IsWaiting(const Connection& client) const {
  return std::any_of(requests.begin(), requests.end(),
                     [&](const auto& waiting) { return waiting == &client; }) ||
         std::any_of(answers.begin(), answers.end(),
                     [&](const Answer& answer) { return answer.client == &client; });
}

void WorldResync::AnswerRequests() {
  if (requests.empty()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  // A request whose client or ship is gone still uses up one of the frame's four turns.
  for (int i = 0; i < requestsPerFrame && !requests.empty(); ++i) {
    const auto client = requests.front();
    requests.pop_front();
    NetIdentity* ship = client ? client->Player() : nullptr;
    if (!ship) continue;
    RebuildAround(*ship);
    answers.push_back({client, ObjectsAround(*ship)});
    client->Send(LoadingProgressMessage{0.5f, "Catching up..."});
    client->Send(PlayerDataReadyMessage{});
  }
  ServerSpikeDiagnostics::RecordSample("ServerManager.WorldResyncRequests", sample);
}

void WorldResync::RepeatObjects() {
  if (answers.empty()) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  const Stopwatch watch;
  int processed = 0;
  // The time is checked before each object, so a slow one can overrun the budget, but no other
  // starts after it. Objects that are gone don't count as processed. If the 24th object is the
  // last of its answer, the empty answer stays queued until the next frame, and its client still
  // counts as waiting.
  while (!answers.empty() && processed < repeatsPerFrame &&
         watch.Milliseconds() <= repeatBudgetMs) {
    auto& [client, objects] = answers.front();
    if (!client || objects.empty()) {
      answers.pop_front();
      continue;
    }
    // Copied rather than referred to, because pop_back destroys the element.
    const auto object = objects.back();
    objects.pop_back();
    if (!object) continue;
    NetServer::Current().RepeatState(*object, *client);
    ++processed;
  }
  ServerSpikeDiagnostics::RecordFullResyncMs(
      sample, Concat("processed=", processed, " remaining=", answers.size()), processed);
}
