/*
 * Plays computer ships on a complete game server with logged-in players and stored accounts. A
 * test logs players in, spawns a ship, hits it in a player's name, then steps time or waits for
 * stored values. Rewards are checked as gains over amounts read before the fight. Pulling a
 * player's plug leaves his ship at sea for a while, and several tests depend on that interval for
 * payment, targets and sailing.
 */
#include "npc/npc_ship.h"

#include "combat/player_health.h"
#include "npc/npc_auto_wander.h"
#include "player/player_currency.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"

// Computer ships on the whole server, where players come, are paid and leave.
class NpcShipServer : public GameServerTest {
 protected:
  // The fields are set before the object is spawned on the network, so nobody is shown a ship with
  // the template's values.
  NpcShip& Spawn(Vec2 place) {
    Object& object = server->Instantiate(*server->Template("NpcSloop"), Vec3(place));
    auto& ship = *object.Get<NpcShip>();
    ship.npcName = "Coalbrow's Pirates";
    ship.mapId = "1-1";
    ship.hp = ship.maxHp = 3000;
    ship.goldReward = 400;
    ship.pearlsReward = 10;
    ship.expReward = 150;
    NetServer::Current().Spawn(object);
    return ship;
  }
  // Damage is credited to the owner of the player's ship, so that ship must still be on the
  // server.
  void Hit(NpcShip& ship, const char* player, int damage) {
    ship.TakeDamage(damage, *ServerShip(player)->Owner(), false, false);
  }
  static Vec2 PlaceOf(const Component& thing) { return thing.GetObject().Position().XY(); }

  struct Loot {
    int gold, pearls, exp;
    bool operator==(const Loot&) const = default;
  };
  Loot StoredOf(const char* player) {
    return {Stored<int>("gold", player), Stored<int>("pearls", player), Stored<int>("exp", player)};
  }
  // Waits until all three stored amounts match in one reading; as the match is exact, paying too
  // much fails too.
  void ExpectGain(const char* player, const Loot& before, const Loot& gain) {
    const Loot now{before.gold + gain.gold, before.pearls + gain.pearls, before.exp + gain.exp};
    WaitUntil([&] { return StoredOf(player) == now; });
  }
};

TEST_F(NpcShipServer, EverybodyIsPaidByHisPartOfTheDamage) {
  LogIn("anne");
  LogIn("ben");
  // A share is damage / 3000 of each reward, rounded with halves going to the even number: 2970
  // gives 148.5 and so 148 experience, 30 gives 1.5 and so 2. In the last case Anne leaves 1 hit
  // point, so 1 of Ben's 5000 counts; gold and experience are raised to 1, but pearls stay 0.
  const struct {
    int damage[2];
    Loot gain[2];
  } cases[] = {{{1800, 1200}, {{240, 6, 90}, {160, 4, 60}}},
               {{2970, 30}, {{396, 10, 148}, {4, 0, 2}}},
               {{2999, 5000}, {{400, 10, 150}, {1, 0, 1}}}};
  for (const auto& c : cases) {
    const Loot before[] = {StoredOf("anne"), StoredOf("ben")};
    NpcShip& ship = Spawn({-5, 2});
    Hit(ship, "anne", c.damage[0]);
    Hit(ship, "ben", c.damage[1]);
    // The gold aboard must be right as soon as the hits return, before the database is awaited.
    EXPECT_EQ(ServerShip("anne")->Get<PlayerCurrency>()->gold, before[0].gold + c.gain[0].gold);
    ExpectGain("anne", before[0], c.gain[0]);
    ExpectGain("ben", before[1], c.gain[1]);
  }
  WaitUntil([&] { return Stored<int>("npc_kills", "ben") == 3; });
  EXPECT_EQ(Stored<int>("npc_kills", "anne"), 0);
  EXPECT_EQ(Stored<int>("pirate_damage_total", "ben"), 1200 + 30 + 1);
}

TEST_F(NpcShipServer, TheBossLeavesADesignToWhoSinksIt) {
  LogIn("anne");
  LogIn("ben");
  const Loot before[] = {StoredOf("anne"), StoredOf("ben")};
  NpcShip& boss = Spawn({-5, 2});
  boss.isTropicalBoss = boss.isAdmiralBoss = true;
  boss.hp = boss.maxHp = 1'500'000;
  boss.goldReward = 0;
  boss.pearlsReward = 5000;
  boss.expReward = 50000;
  // Anne does 60 percent and Ben 40, yet the design goes to Ben for the last hit. A gold reward of
  // 0 still pays each of them 1.
  Hit(boss, "anne", 900'000);
  Hit(boss, "ben", 600'000);
  ExpectGain("anne", before[0], {1, 3000, 30000});
  ExpectGain("ben", before[1], {1, 2000, 20000});
  const auto owners = [&] {
    return DatabaseConnection(connectionString)
        .Select(
            "SELECT username FROM player_elites JOIN accounts ON accounts.id=player_id "
            "WHERE elite_level=66");
  };
  WaitUntil([&] { return owners().size() == 1; });
  EXPECT_EQ(owners()[0].Get<std::string>("username"), "ben");
  const Ref<NpcShip> wreck = boss;
  StepFor(5.1);
  EXPECT_FALSE(wreck);
}

TEST_F(NpcShipServer, WhoHasLeftIsPaidToo) {
  TestPlayer& gone = LogIn("eve");
  NpcShip& ship = Spawn({-5, 2});
  ship.isAdmiralBoss = true;  // which never forgets
  // Keeps the ship from firing back at the players beside it during the long waits.
  ship.npcAttackRange = 0.1f;
  Hit(ship, "eve", 1000);
  PullThePlug(gone);
  // After 92 seconds the abandoned ship is gone, so Eve's share has to reach her stored account
  // without it.
  StepFor(92);
  EXPECT_FALSE(ServerShip("eve"));

  TestPlayer& away = LogIn("ben");
  Hit(ship, "ben", 1000);
  PullThePlug(away);
  LogIn("anne");
  const Loot before[] = {StoredOf("anne"), StoredOf("ben"), StoredOf("eve")}, third{133, 3, 50};
  Hit(ship, "anne", 1000);
  ExpectGain("anne", before[0], third);
  ExpectGain("ben", before[1], third);
  ExpectGain("eve", before[2], third);
  // Ben was paid while his abandoned ship was still at sea; its removal must not overwrite the
  // payment with older amounts.
  StepFor(92);
  EXPECT_FALSE(ServerShip("ben"));
  LogIn("ben");
  EXPECT_EQ(ServerShip("ben")->Get<PlayerCurrency>()->gold, before[1].gold + third.gold);
}

TEST_F(NpcShipServer, FiresFirstAtPlayersWhoAreThere) {
  TestPlayer& away = LogIn("eve");
  LogIn("anne");
  const Vec2 here = PlaceOf(*ServerShip("eve"));
  for (const char* name : {"eve", "anne"}) {
    // Both ships lie on one spot, so distance can't decide which of them is fired at.
    ServerShip(name)->ForceTeleportSnap(Vec3(here), 0);
    auto& health = *ServerShip(name)->Get<PlayerHealth>();
    health.hp = health.maxHp = 1'000'000;
  }
  struct {
    const char* what;
    bool isTower, isHitByEve;
    const char* target;
    NpcShip* ship = nullptr;
  } cases[] = {{"a stranger to both", false, false, "anne"},
               {"hit by Eve", false, true, "eve"},
               {"a tower hit by Eve", true, true, "anne"}};
  for (auto& c : cases) {
    c.ship = &Spawn(here + Vec2{2, 0});
    server->Destroy(c.ship->Get<NpcAutoWander_UseShipRouteMove>());
    c.ship->isGuildIslandTower = c.isTower;
    c.ship->autoAggroOnProximity = !c.isTower;
    c.ship->npcAttackRange = 0.1f;
    if (c.isHitByEve) Hit(*c.ship, "eve", 10);
  }
  PullThePlug(away);

  // Refills the hit points as well, so the next call reports hits since this one.
  const auto isHit = [&](const char* name) {
    auto& health = *ServerShip(name)->Get<PlayerHealth>();
    const bool isHurt = health.hp < health.maxHp;
    health.hp = +health.maxHp;
    return isHurt;
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    c.ship->npcAttackRange = 6;
    StepFor(10);
    for (const char* name : {"eve", "anne"})
      EXPECT_EQ(isHit(name), name == std::string_view(c.target)) << name;
    // Anne is now 7 away from a ship that reaches 6, which leaves Eve's abandoned ship as the
    // target in all three cases.
    ServerShip("anne")->ForceTeleportSnap(Vec3(here + Vec2{9, 0}), 0);
    StepFor(3);
    EXPECT_TRUE(isHit("eve"));
    c.ship->npcAttackRange = 0.1f;
    ServerShip("anne")->ForceTeleportSnap(Vec3(here), 0);
  }
}

TEST_F(NpcShipServer, SailsWhileAShipIsThere) {
  TestPlayer& anne = LogIn("anne");
  NpcShip& ship = Spawn({-5, 2});
  const auto sailsIn = [&](double seconds) {
    const Vec2 before = PlaceOf(ship);
    StepFor(seconds);
    return PlaceOf(ship) != before;
  };
  EXPECT_TRUE(sailsIn(3));
  PullThePlug(anne);
  EXPECT_TRUE(sailsIn(3)) << "the player's ship is still there";
  LogIn("ben");
  ServerShip("ben")->Get<MapZoneManager>()->ServerTeleportToMap("2-1", 0, 0);
  WaitUntil([&] { return !ServerShip("anne"); });
  EXPECT_FALSE(sailsIn(5));
  const Vec2 halted = PlaceOf(ship);
  ServerShip("ben")->Get<MapZoneManager>()->ServerTeleportToMap("1-1", 0, 0);
  Step();
  // The halted ship must go on from where it stopped, without a leap for the time it missed.
  EXPECT_LT(Distance(PlaceOf(ship), halted), 0.1f);
  EXPECT_TRUE(sailsIn(3));
}

TEST_F(NpcShipServer, IsWhereItBelongsAfterAFreeze) {
  TestPlayer& anne = LogIn("anne");
  const Vec2 here = PlaceOf(*ServerShip("anne"));
  NpcShip& ship = Spawn(here + Vec2{5, 0});
  server->Destroy(ship.Get<NpcAutoWander_UseShipRouteMove>());
  const auto error = [&] {
    WorldScope client(anne.world);
    return Distance(PlaceOf(*FindSpawned(ship.NetId())), PlaceOf(ship));
  };
  for (const float side : {-1, 1, -1, 1}) {
    ship.Get<NpcRouteMove>()->ServerSetTarget(here + Vec2{6 * side, 1});
    StepFor(1);
    EXPECT_LT(error(), 0.1);
    // The server alone runs for two seconds and changes course halfway, while Anne's client stands
    // still. The client then takes the two seconds in a single step and has one more second to
    // agree with the server.
    for (int i = 0; i < 120; ++i) {
      time += 1 / 60.0;
      server->Step(1 / 60.0);
      if (i == 60) ship.Get<NpcRouteMove>()->ServerSetTarget(here + Vec2{0, 4 * side});
    }
    anne.world.Step(2);
    StepFor(1);
    EXPECT_LT(error(), 0.1);
  }
}
