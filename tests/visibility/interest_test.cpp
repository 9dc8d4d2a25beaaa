/*
 * Checks which players observe which objects, on a server without a network that is stepped by
 * hand. The rules of distance, map and hiding come first, then the ways in which observers are
 * brought up to date: at once on joining or spawning, after a reported move, by a sweep over all
 * objects, and through a queue. CountingInterest shows how much work that takes. The last part
 * covers the helpers on their own: the grid of squares, the rebuild queue and the index of players
 * who are online.
 */
#include <gtest/gtest.h>

#include "server/lone_server.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/match_interest_management.h"
#include "visibility/observer_rebuild_queue.h"
#include "visibility/server_spatial_aoi_grid.h"
#include "world/player_connection_index.h"
#include "world/ship_identity.h"

namespace {
using Server = LoneServer<>;

// Counts how often each object was looked after.
struct CountingInterest : MatchDistanceInterestManagement {
  // The address serves only as a key, so an entry may outlive its object.
  std::map<const NetIdentity*, int> rebuilds;
  void Rebuild(NetIdentity& identity, ObserverSet& observers) override {
    ++rebuilds[&identity];
    MatchDistanceInterestManagement::Rebuild(identity, observers);
  }
};
const Registered<CountingInterest> counting;
}  // namespace

TEST(Interest, PlayersSeeWhatIsNearOnTheirMap) {
  struct Case {
    Vec3 place;
    Guid map;
    int ownRange;  // of the player
    bool isSeen;
  };
  const Guid home = Server::home;
  for (const Case& c : {
           // With no range of its own a ship sees less than 13 to the side and a little over 9.3
           // up or down. The place (-9, -7) is within both limits, but the two distances count
           // together and make it too far.
           Case{{12.9f, 0}, home, 0, true},
           {{13, 0}, home, 0, false},
           {{0, 9.3f}, home, 0, true},
           {{0, 9.4f}, home, 0, false},
           {{-9, -7}, home, 0, false},
           {{1, 0}, Server::abroad, 0, false},
           {{1, 0}, {}, 0, false},
           {{25.9f, 0}, home, 30, true},  // 24 is the most
           {{26, 0}, home, 30, false},
           {{2.9f, 0}, home, -1, true},
           {{3, 0}, home, -1, false},
       }) {
    Server server;
    server.interest.useCustomObserverRange = true;
    Object& ship = server.Make({});
    ship.Get<NetIdentity>()->visionRange = c.ownRange;
    // One object is there before the player joins and one comes after, since observers are found
    // in a different way for each. The range is set before both, so that it counts from the start.
    NetIdentity& before = server.Spawn(c.place, c.map);
    Connection& player = server.Join(ship);
    NetIdentity& after = server.Spawn(c.place, c.map);
    auto expect = [&](const char* when) {
      for (NetIdentity* identity : {&before, &after})
        EXPECT_EQ(identity->IsObservedBy(player), c.isSeen)
            << when << ": " << c.place.x << ", " << c.place.y;
    };
    expect("at once");
    // Further frames give the regular rebuilds a chance to run, and they must come to the same
    // result as the first look.
    server.world.Step(0.1);
    server.world.Step(0.1);
    expect("later");
  }
}

TEST(Interest, SomeAreSeenAllOverTheirMap) {
  Server server;
  NetIdentity& boss = server.Spawn({1000, 0});
  // Lifts the limit of distance only. The stranger on the other map must still not see the boss,
  // neither on joining nor after a rebuild.
  boss.isSeenFromAfar = true;
  Connection& player = server.Join(server.Make({}));
  Connection& stranger = server.Join(server.Make({}), Server::abroad);
  for (const char* when : {"at once", "later"}) {
    EXPECT_TRUE(boss.IsObservedBy(player)) << when;
    EXPECT_FALSE(boss.IsObservedBy(stranger)) << when;
    server.net.RebuildObservers(boss);
  }
}

TEST(Interest, HiddenShipsAreSeenByTheirOwnPlayerOnly) {
  Server server;
  Connection& other = server.Join(server.Make({}));
  Object& ship = server.Make({});
  auto& gate = ship.Add<LoginSpawnVisibilityGate>();
  Connection& own = server.Join(ship);
  NetIdentity& identity = *ship.Get<NetIdentity>();
  // Goes back to hidden at the end, because taking an observer away again is a case of its own.
  // The new value is applied by the rebuild that follows it.
  for (bool isHidden : {true, false, true}) {
    gate.hiddenFromOtherPlayers = isHidden;
    server.net.RebuildObservers(identity);
    EXPECT_TRUE(identity.IsObservedBy(own));
    EXPECT_EQ(identity.IsObservedBy(other), !isHidden);
  }
}

TEST(Interest, FollowsWhoMovesAndWhoChangesTheMap) {
  LoneServer<CountingInterest> server;
  // Without the periodic rebuilds, the counts below come from the reported moves.
  server.interest.periodicRebuildEnabled = false;
  Connection& player = server.Join(server.Make({}));
  NetIdentity& ship = server.Spawn({20, 0});
  for (int i = 0; i < 500; ++i) server.Spawn({500, 0});  // keep the sweep busy elsewhere
  server.world.Step(0.1);
  server.world.Step(0.1);
  server.interest.rebuilds.clear();
  // Reports the move twice, which must still cause no more than one rebuild, and returns the
  // number of rebuilds since the clear, not just those of this move.
  auto sail = [&](float x) {
    ship.GetObject().SetPosition({x, 0});
    server.interest.NotifyIdentityMoved(ship);
    server.interest.NotifyIdentityMoved(ship);
    server.world.Step(0.11);
    return server.interest.rebuilds[&ship];
  };
  EXPECT_EQ(sail(19), 0);  // the same cell
  EXPECT_EQ(sail(10), 1);
  EXPECT_TRUE(ship.IsObservedBy(player));
  // The rebuild at 10 was only 0.11 s ago, so this one is put off and not lost: after another 0.11
  // s it is made, and the ship at 15 is out of sight.
  EXPECT_EQ(sail(15), 1);  // too soon
  EXPECT_EQ(sail(15), 2);
  EXPECT_FALSE(ship.IsObservedBy(player));

  sail(10), sail(5), sail(5);  // near again
  for (const Guid& map : {Server::abroad, Server::home, Guid()}) {
    // Changing the map needs no report of a move; the next step is enough. An empty map id hides
    // the ship as another map does.
    ship.SetGroup(map);
    server.world.Step(0.1);
    EXPECT_EQ(ship.IsObservedBy(player), map == Server::home);
  }
}

TEST(Interest, EveryObjectHasItsTurn) {
  LoneServer<CountingInterest> server;
  // 600 objects in 0.6 s are about 17 a frame at 60 frames a second. The 45 frames below make 0.75
  // s, time enough for a whole round.
  server.interest.rebuildInterval = 0.6f;
  constexpr int count = 600;
  std::vector<NetIdentity*> objects;
  for (int i = 0; i < count; ++i) objects.push_back(&server.Spawn({float(i), 0}));
  Connection& player = server.Join(server.Make({-100, 0}));
  // The move is not reported, so only the sweep can find out what the player sees now.
  player.Player()->GetObject().SetPosition({300, 0});  // without a word
  server.world.Destroy(&objects[10]->GetObject());
  for (int i = 0; i < 45; ++i) server.world.Step(1 / 60.0);
  EXPECT_EQ(server.interest.rebuilds.size(), size_t(count));  // one went, the player came
  int seen = 0;
  for (int i = 250; i < 350; ++i) seen += objects[size_t(i)]->IsObservedBy(player);
  // The objects stand 1 apart and are seen at less than 13, so those from 288 to 312 are seen: 12
  // on each side and the one in the middle.
  EXPECT_EQ(seen, 25);
}

TEST(Interest, WithoutDistancesAWholeMapIsSeen) {
  LoneServer<MatchInterestManagement> server;
  Connection& player = server.Join(server.Make({}));
  NetIdentity& far = server.Spawn({1000, 0});
  // The same distance would be far out of sight under the other rules; here only the map counts.
  EXPECT_TRUE(far.IsObservedBy(player));
  EXPECT_FALSE(server.Spawn({}, Server::abroad).IsObservedBy(player));
  EXPECT_FALSE(server.Spawn({}, {}).IsObservedBy(player));
  player.Player()->SetGroup(Server::abroad);
  server.world.Step(0.1);
  EXPECT_FALSE(far.IsObservedBy(player));
}

TEST(SpatialGrid, FindsObjectsBySquares) {
  Server server;
  std::map<float, NetIdentity*> objects;
  for (float x : {-40.0f, -0.5f, 0.0f, 31.99f, 32.0f, 70.0f}) objects[x] = &server.Spawn({x, 1});
  // Returns the x of what was found, in the order of the grid, so the expected lists also check
  // that order.
  auto near = [](Vec3 place, float range) {
    std::vector<float> found;
    for (NetIdentity* identity : ServerSpatialAoiGrid::GetNearby(place, range))
      found.push_back(identity->GetObject().Position().x);
    return found;
  };
  using Found = std::vector<float>;
  // A square is 32 wide and starts at a multiple of 32, so 0 and 31.99 share one while -0.5 and 32
  // lie in its neighbours. A range of 0 or less gives just the square of the place itself.
  EXPECT_EQ(near({0, 0}, 0), (Found{0, 31.99f}));
  EXPECT_EQ(near({0, 0}, -5), (Found{0, 31.99f}));
  // Whole squares are taken, from the one that holds -40 to the one that holds 40. That one ends
  // at 64, so 70 is left out.
  EXPECT_EQ(near({0, 0}, 40), (Found{-40, -0.5f, 0, 31.99f, 32}));
  // Such a place divided by 32 is far beyond the range of an int, and still the answer has to be
  // an empty list.
  EXPECT_EQ(near({1e30f, 0}, 40), Found());

  server.world.Destroy(&objects[0]->GetObject());
  EXPECT_EQ(near({0, 0}, 0), Found{31.99f});
  objects[70]->GetObject().SetPosition({5, 5});
  // A move has to be reported for the object to change its square. It then comes last in the new
  // one, after those already there, though its x is smaller.
  ServerSpatialAoiGrid::UpdateCell(*objects[70]);
  server.world.Step(0.1);
  EXPECT_EQ(near({0, 0}, 0), (Found{31.99f, 5}));
  EXPECT_EQ(near({70, 0}, 0), Found());
}

TEST(ObserverRebuildQueue, SpreadsItsWork) {
  LoneServer<CountingInterest> server;
  std::vector<NetIdentity*> objects;
  for (int i = 0; i < 60; ++i) objects.push_back(&server.Spawn({}));
  // Putting an object in twice must not get it rebuilt twice, which the last check confirms.
  for (int twice = 0; twice < 2; ++twice)
    for (NetIdentity* identity : objects) ObserverRebuildQueue::Enqueue(*identity);
  for (int i = 0; i < 30; ++i) server.world.Destroy(&objects[size_t(i)]->GetObject());
  // One call rebuilds 24 objects at most. The destroyed ones were first in the queue and don't use
  // up that number: the first call does 24 of the 30 left, the second the other 6, and the third
  // finds nothing.
  for (size_t rebuilt : {24, 30, 30}) {
    ObserverRebuildQueue::Process();
    EXPECT_EQ(server.interest.rebuilds.size(), rebuilt);
  }
  EXPECT_EQ(server.interest.rebuilds[objects.back()], 1);
}

TEST(PlayerConnectionIndex, KnowsWhoIsOnline) {
  // A type derived from ShipIdentity, to show that the index finds the id through the base class
  // too.
  struct Player : ShipIdentity {};
  Server server;
  auto join = [&](int playerId) -> Connection& {
    Object& ship = server.Make({});
    ship.Add<Player>().playerId = playerId;
    return server.Join(ship);
  };
  auto find = &PlayerConnectionIndex::GetOnlineConnectionByPlayerId;
  Connection &ann = join(1), &bob = join(0);
  join(-2);
  EXPECT_EQ(find(1), &ann);
  EXPECT_EQ(find(-2), nullptr);
  EXPECT_EQ(find(3), nullptr);
  // Bob joined with id 0 and gets his real one only now. The index has to find him by it, although
  // nothing told it of the change.
  bob.Player()->Get<ShipIdentity>()->playerId = 3;
  EXPECT_EQ(find(3), &bob);
  // Losing the ship and closing the connection both end being online. In between, the same id must
  // lead to the new connection and not to the old one.
  server.net.DetachPlayer(ann);
  EXPECT_EQ(find(1), nullptr);
  Connection& annAgain = join(1);
  EXPECT_EQ(find(1), &annAgain);
  annAgain.Close();
  EXPECT_EQ(find(1), nullptr);
}
