// What interest management costs a frame of the server, without network or game:
//   interest [--objects 3000] [--players 100] [--maps 1] [--size 200] [--seconds 20]
// All players sail; they see the objects of their map, a square of `size` units.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "../tests/server/lone_server.h"
#include "arguments.h"
#include "engine/clock.h"

namespace {
// Measures an interest manager from inside while main steps a world of sailing ships and resting
// objects. The subclass wraps two methods: Rebuild notes how long an object waited for its visit
// and how many observers it has, and OnLateUpdate adds up the time it took. main sets
// `milliseconds` to zero before each step and reads it afterwards, and it clears the sums once the
// start is over.
struct WatchedInterest : MatchDistanceInterestManagement {
  std::unordered_map<NetIdentity*, double> lastVisits;
  double longestWait = 0, waits = 0, observers = 0;
  int visits = 0;
  double milliseconds = 0;  // of this frame

  void Rebuild(NetIdentity& identity, ObserverSet& set) override {
    MatchDistanceInterestManagement::Rebuild(identity, set);
    // An object unknown so far starts at time 0, so its first wait counts from there. main keeps
    // this map when it clears the sums, so later waits stay right.
    double& last = lastVisits[&identity];
    const double now = GetWorld().time;
    longestWait = std::max(longestWait, now - last);
    waits += now - last;
    observers += double(identity.Observers().size());
    ++visits;
    last = now;
  }
  void OnLateUpdate() override {
    Stopwatch watch;
    MatchDistanceInterestManagement::OnLateUpdate();
    milliseconds += watch.Milliseconds();
  }
};
const Registered<WatchedInterest> registered;
}  // namespace

int main(int, char** argv) {
  int objects = 3000, players = 100, maps = 1, size = 200, seconds = 20;
  ReadArguments(argv, {{"--objects", &objects},
                       {"--players", &players},
                       {"--maps", &maps},
                       {"--size", &size},
                       {"--seconds", &seconds}});

  LoneServer<WatchedInterest> server;
  WatchedInterest& interest = server.interest;
  interest.rebuildInterval = 0.6f;
  // At 80 a frame, 3,000 objects need 37.5 frames, about 0.63 s, slightly more than the interval
  // above.
  interest.periodicRebuildBudgetPerFrame = 80;
  interest.preloadRangeExtra = 3;
  server.net.maxConnections = players;

  struct Ship {
    NetIdentity* identity;
    Vec2 heading;
  };
  std::vector<Ship> ships;
  Random& random = server.world.random;
  auto anywhere = [&] { return Vec3(random.Float(0, float(size)), random.Float(0, float(size))); };
  for (int i = 0; i < objects; ++i) {
    // With three maps the first bytes run 1, 2, 3, 1; the single byte limits `maps` to 255.
    const Guid map{{uint8_t(1 + i % maps)}};
    if (i >= players) {
      server.Spawn(anywhere(), map);
      continue;
    }
    Object& ship = server.Make(anywhere());
    server.Join(ship, map);
    const float angle = random.Float(0, 6.28f);
    ships.push_back({ship.Get<NetIdentity>(), {std::cos(angle), std::sin(angle)}});
  }

  std::vector<double> frames;
  for (int frame = 0; frame < seconds * 60; ++frame) {
    interest.milliseconds = 0;
    for (Ship& ship : ships) {
      Object& object = ship.identity->GetObject();
      Vec3 next = object.LocalPosition() + Vec3(ship.heading * (3 / 60.0f));
      // The step over the edge is still taken, and the turned heading leads back by the same
      // length: 199.98, 200.03, 199.98.
      if (next.x < 0 || next.x > float(size)) ship.heading.x *= -1;
      if (next.y < 0 || next.y > float(size)) ship.heading.y *= -1;
      object.SetLocalPosition(next);
      if (frame % 10 == 0) interest.NotifyIdentityMoved(*ship.identity);
    }
    server.world.Step(1 / 60.0);
    frames.push_back(interest.milliseconds);
    // Frames 0 to 60 leave the sums, hence the 61 in the divisor below; their times stay in
    // `frames`.
    if (frame == 60)
      interest.longestWait = interest.waits = interest.observers = interest.visits = 0;
  }
  std::sort(frames.begin(), frames.end());
  std::printf(
      "objects=%d players=%d maps=%d interest_ms_p50=%.3f interest_ms_p99=%.3f "
      "rebuilds_per_frame=%.1f observers=%.1f revisit_s_mean=%.2f revisit_s_max=%.2f\n",
      objects, players, maps, frames[frames.size() / 2], frames[frames.size() * 99 / 100],
      interest.visits / double(seconds * 60 - 61), interest.observers / interest.visits,
      interest.waits / interest.visits, interest.longestWait);
}
