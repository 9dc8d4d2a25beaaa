/*
 * Plays the tropical event from ticket to return, with real logins, a database and a server that
 * can be stopped and started again. A guest uses a ticket, a countdown runs, the ship moves to the
 * event map, and leaving, sinking or a long absence brings it back to where it was. On the event
 * map sunk pirates add to a counter shared by the players there, which calls a boss when it is
 * full. The fixture collects what each client is told, so the tests can compare messages with the
 * server's state. Steps move the clock, so waits are in game time.
 */
#include "world/server_tropical_system.h"

#include "client/hud/equipment_ability_ui.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "npc/npc_ship.h"
#include "player/player_inventory.h"
#include "protocol/event_map_messages.h"
#include "server/login_test.h"
#include "server/server_logout_system.h"
#include "world/map_zone_manager.h"

namespace {

// Players with tickets, and all that the event tells them.
class EventMap : public GameServerTest {
 protected:
  // `state` holds only the latest message, while `countdown` and `news` gather them in order, so
  // that a test can check the whole sequence.
  struct Guest {
    TestPlayer& player;
    std::vector<int> countdown;
    TropicalStateMessage state;
    std::vector<TropicalBossEventMessage> news;
  };

  Guest& Join(const std::string& name) {
    Guest& guest = guests.emplace_back(LogIn(name));
    // The handlers belong to the guest's own client, so its world has to be current while they are
    // set.
    WorldScope scope(guest.player.world);
    NetClient& net = NetClient::Current();
    net.Handle<TropicalCountdownMessage>([&](auto& m) { guest.countdown.push_back(m.seconds); });
    net.Handle<TropicalStateMessage>([&](auto& message) { guest.state = message; });
    net.Handle<TropicalBossEventMessage>([&](auto& message) { guest.news.push_back(message); });
    return guest;
  }
  void GiveTickets(const char* name, int count) {
    ServerShip(name)->Get<PlayerInventory>()->AddEquipment(ticket, count);
    StepFor(1.2);  // until the player knows
  }
  int TicketsOf(const char* name) {
    return ServerShip(name)->Get<PlayerInventory>()->GetEquipmentCount(ticket);
  }
  void UseTicket(Guest& guest) {
    // Forgets earlier countdowns, so that afterwards an empty list means that none began.
    guest.countdown.clear();
    WorldScope scope(guest.player.world);
    guest.player.Ship()->Get<EquipmentAbilityUI>()->ToggleEquipmentFromHotbar(ticket);
  }
  // Joins the event from a place on map 1-2.
  Guest& Enter(const std::string& name) {
    // The order matters: the ship goes to map 1-2 and gets its ticket first, then its place is
    // noted, and only then does the journey begin. `placeBefore` is overwritten by every call, so
    // ExpectBack fits whoever entered last.
    Guest& guest = Join(name);
    ServerShip(name)->Get<MapZoneManager>()->ServerTeleportToMap("1-2", 155, 5);
    GiveTickets(name.c_str(), 1);
    placeBefore = PlaceOf(name);
    UseTicket(guest);
    WaitUntil([&] { return MapOf(name) == "TropicalMap"; });
    StepFor(0.1);
    return guest;
  }
  std::string MapOf(const std::string& name) {
    return ServerShip(name)->Get<MapZoneManager>()->currentMapId;
  }
  Vec2 PlaceOf(const std::string& name) { return ServerShip(name)->GetObject().Position().XY(); }
  void ExpectBack(const std::string& name) {
    EXPECT_EQ(MapOf(name), "1-2");
    EXPECT_LT(Distance(PlaceOf(name), placeBefore), 0.6f);
    // Being back isn't enough; the database must also say so, or a later login could start from
    // the old state.
    WaitUntil([&] {
      return DatabaseConnection(connectionString)
          .SelectRow("SELECT 1 FROM player_tropical_state WHERE NOT is_inside")
          .has_value();
    });
  }
  void Sink(NpcShip& pirate, const char* name) {
    // Takes exactly the hit points that are left and credits them to this player's connection.
    pirate.TakeDamage(pirate.hp, *ServerShip(name)->Owner(), false, false);
  }
  // No time passes between the pirates, so they sink within one frame; the wait at the end lets
  // the clients hear of it. They appear at (2, 1) from the player, which is where the boss is
  // expected later.
  void SinkPirates(int count, const char* name) {
    for (int i = 0; i < count; ++i) {
      Object& object =
          server->Instantiate(*server->Template("NpcTropical"), Vec3(PlaceOf(name) + Vec2{2, 1}));
      object.Get<NpcShip>()->mapId = "TropicalMap";
      NetServer::Current().Spawn(object);
      Sink(*object.Get<NpcShip>(), name);
      server->Destroy(&object);
    }
    StepFor(0.2);
  }
  NpcShip* Boss() {
    NpcShip* boss = nullptr;
    server->ForEach<NpcShip>([&](NpcShip& ship) {
      if (ship.isTropicalBoss) boss = &ship;
    });
    return boss;
  }

  static constexpr char ticket[] = "equip_tropical_ticket";
  // A list keeps its elements in place. The message handlers hold references to their guests while
  // others join.
  std::list<Guest> guests;
  Vec2 placeBefore;
};

TEST_F(EventMap, ATicketLeadsThereAndACountdownBack) {
  Guest& anne = Join("anne");
  GiveTickets("anne", 2);
  const Vec2 before = PlaceOf("anne");
  // Waits for the change of map, for 13 seconds at most. The ticket is spent on arrival, not on
  // use: while anne is still on 1-1 she must have 2, and during the way back from the event map 1.
  const auto journey = [&](const char* map) {
    const double start = time;
    while (MapOf("anne") != map && time < start + 13) {
      EXPECT_EQ(TicketsOf("anne"), 2 - int(MapOf("anne") == "TropicalMap"));
      Step();
    }
    StepFor(0.1);
    // The seconds run from 10 down to 1, and -1 tells that the countdown is over.
    EXPECT_EQ(anne.countdown, std::vector({10, 9, 8, 7, 6, 5, 4, 3, 2, 1, -1}));
    return time - 0.1 - start;
  };
  UseTicket(anne);
  EXPECT_NEAR(journey("TropicalMap"), 10.35, 0.35);
  EXPECT_EQ(TicketsOf("anne"), 1);
  EXPECT_LE(Distance(PlaceOf("anne"), {-948.5f, 250.5f}), 51);
  EXPECT_TRUE(anne.state.insideMap);
  EXPECT_EQ(anne.state.killTarget, 75);

  // Nothing may come of this, but it also empties the list, which the second journey compares from
  // its start.
  UseTicket(anne);
  StepFor(2);
  EXPECT_TRUE(anne.countdown.empty()) << "already there";
  anne.player.Send(TropicalLeaveRequestMessage{});
  EXPECT_NEAR(journey("1-1"), 10.35, 0.35);
  EXPECT_LT(Distance(PlaceOf("anne"), before), 0.6f);
  EXPECT_FALSE(anne.state.insideMap);

  ServerShip("anne")->ServerSetTarget(before + Vec2{15, 0});
  StepFor(1);
  UseTicket(anne);
  const double start = time;
  WaitUntil([&] { return MapOf("anne") == "TropicalMap"; });
  // Leaves about two seconds on top of the ten of the countdown.
  EXPECT_LT(time - start, 12.2) << "a ship under way sails aside first";
}

TEST_F(EventMap, DisturbedShipsStayAndKeepTheirTicket) {
  Guest& anne = Join("anne");
  GiveTickets("anne", 1);
  const std::pair<const char*, std::function<void()>> disturbances[] = {
      {"a click on the sea",
       [&] {
         ServerShip("anne")->ServerSetTarget(PlaceOf("anne") + Vec2{4, 0});
       }},
      {"a hit",
       [&] { ServerShip("anne")->Get<PlayerHealth>()->TakeDamageFromNpc(10, "Kraken", 9); }},
      {"a shot", [&] { ServerShip("anne")->Get<NpcClickAttack>()->lastCombatTime = server->time; }},
      {"the player", [&] { anne.player.Send(TropicalCancelMessage{}); }},
      {"a logout", [&] { anne.player.Send(LogoutRequestMessage{}); }},
  };
  for (const auto& [name, disturb] : disturbances) {
    UseTicket(anne);
    // The countdown says 10 at once and one less every second, so after 3.4 seconds the last
    // number is 7.
    StepFor(3.4);
    ASSERT_FALSE(anne.countdown.empty()) << name;
    EXPECT_EQ(anne.countdown.back(), 7) << name;
    disturb();
    StepFor(0.3);
    EXPECT_EQ(anne.countdown.back(), -1) << name;
    StepFor(3);
  }
  // `player.countdown` is that of the logout, not of the journey. The logout was asked for 3.3
  // seconds ago, so it stands at 7 as well.
  EXPECT_EQ(anne.player.countdown.back(), 7);
  anne.player.Send(LogoutCancelMessage{});
  UseTicket(anne);
  anne.player.Send(LogoutRequestMessage{});
  StepFor(1.5);
  EXPECT_EQ(anne.countdown.back(), 9) << "a logout that is asked for too soon ends nothing";
  // Starts the logout on the server itself, not by a message from the player, and so isn't held up
  // by the limit on requests that come too soon.
  server->FindFirst<ServerLogoutSystem>()->StartLogoutForConnection(*ServerShip("anne")->Owner());
  StepFor(0.3);
  EXPECT_EQ(anne.countdown.back(), -1) << "an idle player is sent away";
  StepFor(1.5);
  // The other way round, a ticket ends a logout that is already running.
  UseTicket(anne);
  StepFor(0.3);
  EXPECT_EQ(anne.player.countdown.back(), -1) << "who travels stays in the game";
  anne.player.Send(TropicalCancelMessage{});
  StepFor(1.5);
  const auto expectRefusal = [&](const char* why) {
    StepFor(0.3);
    EXPECT_TRUE(anne.countdown.empty()) << why;
  };
  UseTicket(anne);
  StepFor(0.5);
  anne.player.Send(TropicalCancelMessage{});
  StepFor(0.3);
  // Only 0.8 seconds have passed since the last use, which is too soon for another.
  UseTicket(anne);
  expectRefusal("too soon");
  StepFor(1);
  anne.player.Send(TropicalLeaveRequestMessage{});
  expectRefusal("not there");
  ServerShip("anne")->Get<PlayerHealth>()->TakeDamageFromNpc(1'000'000, "Kraken", 9);
  UseTicket(anne);
  expectRefusal("sunk");
  // Longer than a whole countdown, so a journey that had begun after all would have cost the
  // ticket by now.
  StepFor(11);
  EXPECT_EQ(TicketsOf("anne"), 1);
}

TEST_F(EventMap, OneArrivesAFrame) {
  auto& event = *server->FindFirst<ServerTropicalSystem>();
  int arrived = 0, before = 0;
  for (const char* name : {"anne", "ben", "eve", "tom"}) Join(name);
  for (const char* name : {"anne", "ben", "eve", "tom"})
    EXPECT_TRUE(event.RequestEnter(*ServerShip(name)->Owner(), [&] { ++arrived; }));
  for (int i = 0; i < 700; ++i) {
    Step();
    // std::exchange gives the number from before this step and stores the new one, so the
    // difference is what this step brought.
    EXPECT_LE(arrived - std::exchange(before, arrived), 1);
  }
  EXPECT_EQ(arrived, 4);
}

TEST_F(EventMap, TheWayBackLeadsToTheLastPlace) {
  Guest& anne = Join("anne");
  GiveTickets("anne", 1);
  UseTicket(anne);
  StepFor(5);
  // The ship is moved in the middle of its countdown, which goes on. The way back has to lead here
  // and not to where the ticket was used.
  ServerShip("anne")->Get<MapZoneManager>()->ServerTeleportToMap("1-2", 160, -5);
  placeBefore = PlaceOf("anne");
  WaitUntil([&] { return MapOf("anne") == "TropicalMap"; });
  StepFor(2);
  anne.player.Send(TropicalLeaveRequestMessage{});
  WaitUntil([&] { return MapOf("anne") != "TropicalMap"; });
  ExpectBack("anne");
}

TEST_F(EventMap, WhoLosesTheConnectionMayStayForAWhile) {
  PullThePlug(Enter("anne").player);
  // After 60 seconds the ship is still there for its player; after 91 it is gone, and the next
  // login starts from the old place.
  StepFor(60);
  TestPlayer& again = LogIn("anne");
  EXPECT_EQ(MapOf("anne"), "TropicalMap");
  PullThePlug(again);
  StepFor(91);
  EXPECT_FALSE(ServerShip("anne"));
  LogIn("anne");
  ExpectBack("anne");
}

TEST_F(EventMap, WhoSinksThereReturnsToTheOldPlace) {
  Guest& anne = Enter("anne");
  ServerShip("anne")->Get<PlayerHealth>()->TakeDamageFromNpc(1'000'000, "Kraken", 9);
  StepFor(3);
  anne.player.Send(RespawnRequestMessage{});
  WaitUntil([&] { return anne.player.WasTold("Respawn successful!"); });
  ExpectBack("anne");
}

TEST_F(EventMap, AServerThatFallsAndOneThatStopsLoseNobody) {
  for (const bool falls : {true, false}) {
    Enter("anne");
    // Without this wait the server could fall before the event map is stored, and the case would
    // prove nothing.
    WaitUntil([&] { return Stored<std::string>("map_id", "anne") == "TropicalMap"; });
    if (falls) {
      // The scope refers to the server's world, so it has to go first. Nothing is tidied up on
      // this path, so the database still names the event map, whereas a proper stop brings the
      // ship back to 1-2 before storing it.
      scope.reset();
      server.reset();
      EXPECT_EQ(Stored<std::string>("map_id", "anne"), "TropicalMap");
    } else {
      StopServer();
      EXPECT_EQ(Stored<std::string>("map_id", "anne"), "1-2");
    }
    // These clients belong to the server that is gone; anne logs in anew.
    players.clear();
    StartServer();
    LogIn("anne");
    ExpectBack("anne");
    StopServer();
    players.clear();
    StartServer();
  }
}

TEST_F(EventMap, EnoughSunkPiratesCallTheBoss) {
  Guest& anne = Enter("anne");
  SinkPirates(74, "anne");
  EXPECT_EQ(anne.state.killCount, 74);
  EXPECT_FALSE(anne.state.bossActive || Boss());
  SinkPirates(1, "anne");
  ASSERT_TRUE(Boss());
  EXPECT_EQ(Boss()->npcName, "Tropical Leviathan");
  EXPECT_EQ(Boss()->hp, 1'500'000);
  EXPECT_EQ(Boss()->npcDamage, 250);
  // Where the last pirate sank, or on the nearest open water.
  EXPECT_LT(Distance(Boss()->GetObject().Position().XY(), PlaceOf("anne") + Vec2{2, 1}), 5);
  ASSERT_EQ(anne.news.size(), 1u);
  EXPECT_EQ(anne.news[0].kind, 1);
  EXPECT_EQ(anne.news[0].bossName, "Tropical Leviathan");

  // While the boss is there, further pirates don't count, so the number stays at 75. Ben, who
  // comes later, has to be told the same.
  SinkPirates(2, "anne");
  Guest& ben = Enter("ben");
  for (const Guest* guest : {&anne, &ben}) {
    EXPECT_EQ(guest->state.killCount, 75);
    EXPECT_TRUE(guest->state.bossActive);
  }
  Sink(*Boss(), "ben");
  StepFor(0.2);
  EXPECT_EQ(ben.news.back().kind, 2);
  EXPECT_EQ(ben.state.killCount, 0);
  EXPECT_FALSE(ben.state.bossActive);
  // The count starts again once the boss is sunk, and anne hears of ben's pirate because they
  // share it.
  SinkPirates(1, "ben");
  EXPECT_EQ(anne.state.killCount, 1);
}

// They steer by what their own clients know of him, as a player does by the minimap.
TEST_F(EventMap, FourPlayersLoseTheBossAndFindHimAgain) {
  for (const char* name : {"anne", "ben", "eve", "tom"}) {
    Join(name);
    ServerShip(name)->Get<MapZoneManager>()->ServerTeleportToMap("TropicalMap", 0, 0);
  }
  StepFor(0.5);
  SinkPirates(75, "anne");
  const Vec2 middle = PlaceOf("anne");
  NpcShip& boss = *Boss();
  bool isHunt = true;
  int hunts = 0;
  for (const double end = time + 300; time < end; StepFor(0.5)) {
    int arrived = 0;
    for (Guest& guest : guests) {
      ShipRouteMove& ship = *ServerShip(guest.player.Ship()->playerName);
      WorldScope client(guest.player.world);
      // Looks in the client's world, so the test fails as soon as a client no longer knows the
      // boss, however far away its ship is.
      const NetIdentity* seen = FindSpawned(boss.NetId());
      ASSERT_TRUE(seen) << "lost in hunt " << hunts;
      const Vec2 target = seen->GetObject().Position().XY();
      // Lies 45 units from the middle, on the side away from the boss.
      const Vec2 refuge = middle + Vec2{target.x > middle.x ? -45.f : 45.f, 0};
      // Orders are given on the server, so its world becomes current again inside the client's
      // scope.
      WorldScope back(*server);
      const float distance = Distance(ship.GetObject().Position().XY(), target);
      if (isHunt ? distance < 5 : distance > 25) ++arrived;
      if (isHunt && distance < 5) boss.TakeDamage(1000, *ship.Owner(), false, false);
      ship.ServerSetTarget(isHunt ? target : refuge);
    }
    // A phase ends only when all four are there: within 5 units of the boss in a hunt, more than
    // 25 away in a flight. Only finished hunts are counted, so this must come before the flag is
    // turned.
    if (arrived < 4) continue;
    hunts += isHunt;
    isHunt = !isHunt;
  }
  EXPECT_GE(hunts, 5);
}

TEST_F(EventMap, WithoutABossTheCounterRests) {
  // Replaces the event by one that was given no boss template.
  server->Destroy(&server->FindFirst<ServerTropicalSystem>()->GetObject());
  server->Create("EventWithoutBoss").Add<ServerTropicalSystem>();
  Guest& anne = Enter("anne");
  LogCapture log;
  SinkPirates(77, "anne");
  // The 75th pirate and the two after it each try to call the boss, which makes three entries,
  // while the counter stays at 75.
  EXPECT_EQ(log.Count("boss has no template"), 3);
  EXPECT_EQ(anne.state.killCount, 75);
  EXPECT_FALSE(anne.state.bossActive);
}

}  // namespace
