/*
 * Checks how ships change maps: which jumps the server accepts, where a ship arrives, who sees it
 * afterwards and how players are counted per map. Most tests place ships on the server, let a
 * client ask for something and, after some steps, compare the server's copy of the ship with those
 * on the clients. Others look only at the tables, namely the links between neighbouring maps and
 * what is derived from a map's id. The server's world is the current one unless a scope says
 * otherwise, so client calls are wrapped in a WorldScope.
 */
#include "world/map_zone_manager.h"

#include "combat/player_health.h"
#include "engine/log.h"
#include "quests/quest_manager.h"
#include "sea_test.h"
#include "world/map_player_tracker.h"

namespace {

class MapsTest : public testing::Test, protected Sea {
 protected:
  // The server's copy of the ship's component, which decides on which map the ship is; Own gives
  // the client's copy, through which requests are sent.
  MapZoneManager& On(World& player) { return *ServerShip(player).Get<MapZoneManager>(); }
  static MapZoneManager& Own(World& player) {
    WorldScope scope(player);
    return *LocalPlayer()->Get<MapZoneManager>();
  }
  // Turns a place relative to the map's centre into one in the world: {20, 12} on map 1-2 asks for
  // (170, 12). The level is written straight to the server's copy after the ship is placed, so a
  // low level doesn't keep a ship off the map a test wants it on.
  World& JoinAt(const std::string& map, Vec2 fromCenter, int level = 1) {
    World& player = Join();
    WorldScope scope(server);
    const Vec2 center = MapZoneManager::GetMapBounds(map)->WorldBounds().center.XY();
    On(player).ServerSetMap(map, center.x + fromCenter.x, center.y + fromCenter.y);
    On(player).Get<QuestManager>()->playerLevel = level;
    StepFor(0.2);
    return player;
  }
  // Safe places lie away from the edge, so a ship has to sail there; tests put it there.
  void PutAt(World& player, Vec2 fromCenter) {
    // The place is rounded to the centre of its grid cell, so the ship may end up slightly off
    // `fromCenter`. The bounds are those of the map the ship is on now.
    WorldScope scope(server);
    ShipRouteMove& ship = ServerShip(player);
    const Vec3 center = ship.GetSeaBounds()->WorldBounds().center;
    const Grid& grid = *server.FindFirst<Grid>();
    ship.ForceTeleportSnap(Vec3(grid.Center(grid.At(center.XY() + fromCenter))), 0);
    StepFor(0.2);
  }
  // Names map and side freely, which TryJump doesn't allow as it takes no arguments. That way a
  // test can send requests that contradict the ship's place.
  void Ask(World& player, const char* map, const char* side) {
    WorldScope scope(player);
    Own(player).CmdRequestJump(map, side);
  }
};

TEST_F(MapsTest, ShipKeepsItsHeightWhenItJumpsAndChangesItsCompany) {
  World& player = JoinAt("1-2", {20, 12}, 2);
  World& behind = JoinAt("1-2", {0, 0});
  World& ahead = JoinAt("2-1", {0, 0});
  Click(player, {150 + 29.5f, 11.944f});  // 70 % of the way up
  StepFor(5);
  EXPECT_TRUE(ShipSeenBy(behind, player));
  EXPECT_FALSE(ShipSeenBy(ahead, player));

  {
    WorldScope scope(player);
    Own(player).TryJump();
  }
  ASSERT_TRUE(Until([&] { return On(player).currentMapId == "2-1"; }));
  Step();  // the message's way
  EXPECT_FALSE(ShipSeenBy(behind, player));
  ASSERT_TRUE(ShipSeenBy(ahead, player));
  EXPECT_TRUE(ShipSeenBy(player, ahead));
  EXPECT_FALSE(ShipSeenBy(player, behind));

  // Map 2-1 is centred on x = 300 and entered from its left edge, so the ship arrives at 300 -
  // 29.86 + 4 = 274.14, as high up as it was when it left.
  const Vec2 expected{300 - 29.86f + 4, 11.944f};
  for (const ShipRouteMove* ship :
       {&ServerShip(player), &OwnShip(player), ShipSeenBy(ahead, player)}) {
    EXPECT_LT(Distance(PlaceOf(*ship), expected), 0.5f);
    EXPECT_EQ(ship->Get<MapZoneManager>()->currentMapId, "2-1");
  }
  // The client keeps the objects of both maps and switches them: the one it entered is active, the
  // one it left isn't.
  EXPECT_TRUE(player.FindAny("2-1")->IsActive());
  EXPECT_FALSE(player.FindAny("1-2")->IsActive());

  // The old map's borders are gone, and what its owner orders from now on counts.
  Click(player, {285, 5});
  StepFor(8);
  EXPECT_LT(Distance(PlaceOf(ServerShip(player)), {285, 5}), 0.5f);
  EXPECT_LT(Distance(PlaceOf(OwnShip(player)), {285, 5}), 0.5f);
}

TEST_F(MapsTest, JumpsThatAreNotAllowedChangeNothing) {
  World& player = JoinAt("1-2", {20, 12}, 1);
  auto& health = *On(player).Get<PlayerHealth>();
  // The line break would make one log entry look like two. The log is expected to stay empty at
  // the end, so none of this text may turn up there.
  const char* forged = "1-1\nplayer admin logged in";
  struct {
    const char* why;
    Vec2 place;
    const char *map, *side;
    int level;
    bool isDead;
    double damagedBefore;
    const char* arrivesOn;
  } cases[]{
      {"level", {29.5f, 0}, "2-1", "left", 1, false, 60, "1-2"},
      {"in the open sea", {20, 0}, "2-1", "left", 2, false, 60, "1-2"},
      {"at another edge", {-29.5f, 0}, "2-1", "left", 2, false, 60, "1-2"},
      {"wrong side", {29.5f, 0}, "2-1", "right", 2, false, 60, "1-2"},
      {"no side", {29.5f, 0}, "2-1", "Left", 2, false, 60, "1-2"},
      {"no neighbour", {29.5f, 0}, "4-1", "left", 9, false, 60, "1-2"},
      {"open edge", {0, -29.5f}, "", "top", 9, false, 60, "1-2"},
      {"no map", {29.5f, 0}, forged, "left", 9, false, 60, "1-2"},
      {"sunk", {29.5f, 0}, "2-1", "left", 2, true, 60, "1-2"},
      {"damaged", {-29.5f, 0}, "1-1", "right", 1, false, 5.5, "1-2"},
      {"damage long ago", {-29.5f, 0}, "1-1", "right", 1, false, 6.5, "1-1"},
  };
  LogCapture log;
  // One ship goes through all cases in order. The only one that really jumps comes last, because
  // PutAt works from the ship's current map and the others need it to be 1-2.
  for (auto& c : cases) {
    PutAt(player, c.place);
    const Vec2 before = PlaceOf(ServerShip(player));
    On(player).Get<QuestManager>()->playerLevel = c.level;
    health.isDead = c.isDead;
    // The last two cases lie on either side of the limit: 5.5 seconds after damage a jump is
    // refused, after 6.5 it is accepted.
    health.lastDamagedTime = server.time - c.damagedBefore;
    Ask(player, c.map, c.side);
    StepFor(0.1);
    EXPECT_EQ(On(player).currentMapId, c.arrivesOn) << c.why;
    // Both sides must agree: a refused ship hasn't moved at all, and the one that arrives on 1-1
    // has.
    EXPECT_EQ(PlaceOf(ServerShip(player)) == before, std::string("1-2") == c.arrivesOn) << c.why;
  }
  // The text after << is evaluated only when the check fails, so Lines()[0] isn't read from an
  // empty log.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

TEST_F(MapsTest, ServerTakesShipsToFreeWater) {
  World& player = Join();
  World& other = Join();
  WorldScope scope(server);
  MapZoneManager& ship = On(player);

  ship.ServerTeleportToRevor();
  EXPECT_TRUE(ship.IsInDeathZone());
  EXPECT_LT(Distance(PlaceOf(ServerShip(player)), {225, -150}), 0.6f);
  // A place outside the sea is pulled back inside: the ship has to end up between 1 and 5 units
  // from the right edge.
  ship.ServerTeleportToMap("4-2", 5000, 150);  // beyond the edge
  const Bounds sea = MapZoneManager::GetMapBounds("4-2")->WorldBounds();
  EXPECT_LT(PlaceOf(ServerShip(player)).x, sea.Max().x - 1);
  EXPECT_GT(PlaceOf(ServerShip(player)).x, sea.Max().x - 5);

  const PolylineCollider* island = nullptr;
  server.ForEach<PolylineCollider>([&](PolylineCollider& one) {
    if (!island && sea.Contains(one.WorldBounds().center)) island = &one;
  });
  ASSERT_TRUE(island);
  const Vec2 onLand = island->WorldBounds().center.XY();
  // Asks for the very middle of an island; the server has to pick a place clear of it instead.
  ship.ServerSetMap("4-2", onLand.x, onLand.y);
  EXPECT_FALSE(island->Touches(PlaceOf(ServerShip(player)), 1));
  StepFor(0.3);
  EXPECT_LT(Distance(PlaceOf(OwnShip(player)), PlaceOf(ServerShip(player))), 0.01f);
  EXPECT_FALSE(ShipSeenBy(other, player));
}

TEST_F(MapsTest, ClientHidesShipsOfOtherMaps) {
  World& viewer = Join({.headless = false});
  World& other = Join();
  WorldScope scope(viewer);
  auto& ship = ShipSeenBy(viewer, other)->GetObject();
  ship.SetLocalScale({1.2f, 1.2f, 1});
  ship.Get<MapZoneManager>()->ClientSetVisibleForMap(false);
  // A scale set while the ship is hidden must not bring it back. After the next step it is hidden
  // again, and showing it restores the 1.2 from before, not this 2.
  ship.SetLocalScale({2, 2, 1});
  Step();
  EXPECT_EQ(ship.LocalScale(), Vec3());
  ship.Get<MapZoneManager>()->ClientSetVisibleForMap(true);
  Step();
  EXPECT_EQ(ship.LocalScale(), Vec3(1.2f, 1.2f, 1));
}

TEST_F(MapsTest, TrackerCountsPlayersWhereTheyAre) {
  World& first = Join();
  World& second = Join();
  WorldScope scope(server);
  auto count = [](const char* map) { return MapPlayerTracker::GetPlayerCount(map); };
  EXPECT_EQ(count("1-1"), 2);
  EXPECT_FALSE(MapPlayerTracker::HasPlayersInMap(""));

  On(first).ServerSetMap("3-1", 0, 150);
  EXPECT_EQ(count("1-1"), 1);
  EXPECT_EQ(MapPlayerTracker::TryGetPlayersSnapshotInMap("3-1"),
            std::vector{ServerShip(first).Identity()});

  // A ship that sails on without its player doesn't count.
  NetServer::Current().DetachPlayer(*ServerShip(first).Owner());
  Step();
  EXPECT_FALSE(MapPlayerTracker::HasPlayersInMap("3-1"));
  EXPECT_TRUE(MapPlayerTracker::HasAnyPlayers());

  server.Destroy(&ServerShip(second).GetObject());
  Step();
  EXPECT_EQ(count("1-1"), 0);
  EXPECT_FALSE(MapPlayerTracker::HasAnyPlayers());
}

TEST_F(MapsTest, EveryJumpHasAWayBack) {
  const auto& ship = *server.Template("Player")->Get<MapZoneManager>();
  // Entry i is the field that leads back across mapEdges[i], so the order here has to follow that
  // of mapEdges.
  const std::string ZoneDef::*opposite[]{&ZoneDef::leftZone, &ZoneDef::rightZone,
                                         &ZoneDef::downZone, &ZoneDef::upZone};
  WorldScope scope(server);
  int ways = 0;
  for (int region = 1; region <= 10; ++region)
    for (int number = 1; number <= 2; ++number) {
      const std::string id = std::to_string(region) + "-" + std::to_string(number);
      const ZoneDef* zone = ship.FindZone(id);
      ASSERT_TRUE(zone) << id;
      const Vec2 center = MapZoneManager::GetMapBounds(id)->WorldBounds().center.XY();
      for (size_t i = 0; i < mapEdges.size(); ++i) {
        const std::string& next = zone->*mapEdges[i].neighbour;
        if (next.empty()) continue;
        ++ways;
        ASSERT_TRUE(ship.FindZone(next)) << next;
        EXPECT_EQ(ship.FindZone(next)->*opposite[i], id);
        EXPECT_EQ(MapZoneManager::GetMapBounds(next)->WorldBounds().center.XY(),
                  center + mapEdges[i].outwards * 150);
      }
    }
  // Every link is met once from each of its ends, so 31 links make 62 ways.
  EXPECT_EQ(ways, 2 * (15 + 16));
}

// The level is the number before the hyphen, with more than one digit if need be: "10-1" gives 10.
// Where no number stands there, as in "Revor" or "-3", it is 1. An empty id falls into the group
// of 1-1.
TEST(MapIds, GiveGroupsAndLevels) {
  EXPECT_EQ(MapZoneManager::MapIdToGuid("1-1").ToText(), "6d55b818-7efd-7386-a0a0-f3eaeae7e1b8");
  EXPECT_EQ(MapZoneManager::MapIdToGuid(""), MapZoneManager::MapIdToGuid("1-1"));
  for (auto [map, level] : std::initializer_list<std::pair<const char*, int>>{
           {"4-2", 4}, {"10-1", 10}, {"Revor", 1}, {"", 1}, {"-3", 1}, {"x-2", 1}})
    EXPECT_EQ(MapZoneManager::GetRequiredLevelForMap(map), level) << map;
}

}  // namespace
