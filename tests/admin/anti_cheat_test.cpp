/*
 * Tests the cheat checks of the game server from both sides. State that is written behind the
 * server's back must be undone, logged and in the end answered with a disconnect, while four
 * players who do legitimate but sudden things over a bad line must leave the log empty. The
 * fixture logs one player in and keeps pointers to the server's copy of her ship, so that a test
 * can write to fields directly. StepFor moves simulated time, but the log is a real file, which is
 * why Suspicions waits in real time as well.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "admin/admin_console.h"
#include "admin/anti_cheat_system.h"
#include "combat/elmo_slow_debuff.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "combat/speed_boost_ability.h"
#include "engine/colliders.h"
#include "engine/process.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {
class AntiCheatTest : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
    // A skip in the base's SetUp doesn't end this method, so it returns by itself and leaves the
    // three pointers null.
    if (IsSkipped()) return;
    LogIn("anne");
    ship = ServerShip("anne");
    purse = ship->Get<PlayerCurrency>();
    health = ship->Get<PlayerHealth>();
    StepFor(6);
  }
  bool IsThere() { return players.front().IsConnected(); }
  // The kinds of the lines written down so far, each with a blank behind.
  std::string Suspicions() {
    // Lines are written in batches about five seconds after the first of them, so six simulated
    // seconds bring out the last batch. The real pause behind it lets the file reach the disk.
    StepFor(6);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    std::string kinds;
    std::ifstream file(DataDirectory() + "/Logs/suspicious_activity_" +
                       FormatLocalTime(UtcSeconds(), YearMonthDay) + ".log");
    for (std::string line; std::getline(file, line);) {
      // In "[2024-12-31 23:59:59] SPEED_HACK | Player" begin stands on the S, and the + 1 takes
      // the blank behind the K along, which gives "SPEED_HACK ".
      const size_t begin = line.find("] ") + 2;
      kinds += line.substr(begin, line.find(' ', begin) + 1 - begin);
    }
    return kinds;
  }

  ShipRouteMove* ship = nullptr;
  PlayerCurrency* purse = nullptr;
  PlayerHealth* health = nullptr;
};
}  // namespace

TEST_F(AntiCheatTest, UndoesWhatNobodyCanExplainAndDisconnectsWhoGoesOn) {
  auto* rules = server->FindFirst<AntiCheatSystem>();
  const int gold = purse->gold;
  // The kick is off at first, so that several offences can be collected without losing the
  // connection.
  rules->autoKickEnabled = false;
  // One piece of gold without a payment is enough. 1.2 seconds must suffice for the check to
  // notice it and to write the old amount back.
  for (int i = 0; i < 3; ++i) {
    purse->gold = gold + 1;
    StepFor(1.2);
    EXPECT_EQ(purse->gold, gold);
  }
  // The write of 5000 leaves no line of its own, as the single HEALTH_HACK below shows. After 0.2
  // seconds it is the known value, to which the unexplained rise by 400 falls back.
  health->hp = 5000;
  StepFor(0.2);
  health->hp = 5400;
  StepFor(0.2);
  EXPECT_EQ(health->hp, 5000);
  const Vec3 home = ship->GetObject().Position();
  // This one shift is logged twice, as SPEED_HACK and as TELEPORT.
  ship->GetObject().SetPosition(home + Vec3(3, 0));
  EXPECT_EQ(Suspicions(),
            "GOLD_MANIPULATION GOLD_MANIPULATION GOLD_MANIPULATION HEALTH_HACK "
            "SPEED_HACK TELEPORT ");
  EXPECT_TRUE(IsThere());

  // After the offences above, one more with the kick switched on ends the connection.
  rules->autoKickEnabled = true;
  purse->gold = gold + 1;
  StepFor(2);
  EXPECT_FALSE(IsThere());
}

TEST_F(AntiCheatTest, TheFifthJumpInARowIsOneTooMany) {
  for (int i = 1; i <= 5; ++i) {
    // Asked before each jump, so four jumps must be forgiven and the fifth must not. The shifts
    // alternate between +3 and -3, half a second apart.
    EXPECT_TRUE(IsThere()) << i;
    ship->GetObject().SetPosition(ship->GetObject().Position() + Vec3(i % 2 ? 3 : -3, 0));
    StepFor(0.5);
  }
  EXPECT_FALSE(IsThere());
}

// They do all that changes a ship suddenly, over a bad line.
TEST_F(AntiCheatTest, HonestPlayersNeverNotice) {
  for (const char* name : {"bob", "carla", "dan"}) LogIn(name);
  // The line turns bad after all four have logged in, so the logins themselves don't suffer from
  // it.
  network.delay = 0.15;
  network.loss = 0.05;
  auto& database = *server->FindFirst<DatabaseManager>();
  int64_t earned = 0;
  std::set<std::string> mapsSeen;

  // Couples a player's client with the server's copy of the same ship. Both are references, so
  // nobody may leave `players` during the voyage.
  struct Voyage {
    TestPlayer& player;
    ShipRouteMove& ship;
  };
  std::vector<Voyage> fleet;
  for (TestPlayer& player : players) {
    ShipRouteMove& own = *ServerShip(player.Ship()->playerName);
    own.Get<PlayerElite>()->UnlockElite(1);
    own.Get<PlayerElite>()->SetEquippedElite(1);
    auto& bag = *own.Get<PlayerInventory>();
    bag.AddSailToEquipped("sail_basic", 3);
    // Far more stones than the two dozen boosts that the habit below tries in three minutes.
    bag.AddAmmo(std::string(SpeedBoostAbility::speedStoneId), 1000);
    DedicatedServerConsole::ProcessCommand("heal " + own.playerName);
    fleet.push_back({player, own});
  }
  // Measured on anne's ship alone: 4.86 with the sails and the elite, before a speed stone is
  // used.
  const auto pace = [&] { return ship->speedMultiplier * ship->fieldsPerSecond; };
  EXPECT_NEAR(pace(), 4.86, 0.01);
  const auto gold = [&] {
    int64_t sum = 0;
    for (const Voyage& v : fleet) sum += v.ship.Get<PlayerCurrency>()->gold;
    return sum;
  };
  const int64_t goldBefore = gold();

  const auto sink = [](Voyage& v) { v.ship.Get<PlayerHealth>()->TakeDamage(1'000'000); };
  const auto comeBack = [](Voyage& v) { v.player.Send(RespawnRequestMessage{}); };
  // The reward reaches the ship later, by way of the database, while `earned` counts it at once.
  // The two sums therefore agree only after a wait at the end.
  const auto earn = [&](Voyage& v) {
    database.AddPlayerRewardAsync(v.ship.playerId, 1000, 10, 50);
    earned += 1000;
  };
  // The second way to gold, a settled deal. The id is copied into the callback, which may run
  // after this call has returned.
  const auto receivePayment = [&](Voyage& v) {
    const int playerId = v.ship.playerId;
    database.Settle(
        "Payment", {{playerId, {}}},
        [=](Deal& deal) { deal.Give(playerId, {.gold = 500, .pearls = 5, .exp = 20}); },
        [](const DealResult<>&) {});
    earned += 500;
  };
  // Makes the client's world the current one and hands over the client's copy of the ship, so the
  // order has to cross the bad line like that of a real player.
  const auto order = [&](Voyage& v, auto&& give) {
    WorldScope client(v.player.world);
    give(*v.player.Ship());
  };
  // Each act comes at `first` and then once in every `interval` seconds. Ships sink at 30, 90 and
  // 150 and come back at 41, 101 and 161, so the rewards at 35, 95 and 155 go to sunken ships.
  const struct {
    double first, interval;
    std::function<void(Voyage&)> act;
  } habits[] = {
      {0, 2.3,
       [&](Voyage& v) {
         order(v, [&](ShipRouteMove& own) {
           own.OrderMove(own.GetObject().Position().XY() + server->random.InUnitCircle() * 20);
         });
       }},
      {1, 8.1,
       [&](Voyage& v) {
         order(v, [](auto& own) { own.template Get<SpeedBoostAbility>()->TryActivateBoost(); });
       }},
      {3, 17,  // the sails fall
       [](Voyage& v) {
         // Computed to leave a fifth of the hull: of 5000 out of 5000 it takes 4000.
         auto& hull = *v.ship.Get<PlayerHealth>();
         hull.TakeDamage(hull.hp - hull.maxHp / 5);
       }},
      {8, 17,  // and rise
       [&](Voyage& v) {
         order(v, [](auto& own) { own.template Get<ShipRepairSystem>()->CmdStartRepair(); });
       }},
      {5, 13, [](Voyage& v) { v.ship.GetObject().GetOrAdd<ElmoSlowDebuff>().ApplySlow(); }},
      {2, 7, earn},
      {6, 11, receivePayment},
      {30, 60, sink},
      {35, 60, earn},
      {41, 60, comeBack},
      {10, 19,
       [](Voyage& v) {
         const Vec2 place = v.ship.GetObject().Position().XY() + Vec2(9, -7);
         if (!v.ship.Get<PlayerHealth>()->isDead)
           v.ship.Get<MapZoneManager>()->ServerTeleportToMap(
               v.ship.Get<MapZoneManager>()->currentMapId, place.x, place.y);
       }},
      {15, 20,  // to the edge between 1-1 and 1-2
       [](Voyage& v) {
         // One second before the jump of the next habit, which has the same interval. From 1-1 the
         // way leads to the right edge, from other maps to the left one.
         auto& map = *v.ship.Get<MapZoneManager>();
         const Bounds sea = MapZoneManager::GetMapBounds(map.currentMapId)->WorldBounds();
         const float x = map.currentMapId == "1-1" ? sea.Max().x : sea.Min().x;
         if (!v.ship.Get<PlayerHealth>()->isDead)
           map.ServerTeleportToMap(map.currentMapId, x, sea.center.y);
       }},
      {16, 20,
       [&](Voyage& v) {
         order(v, [](auto& own) { own.template Get<MapZoneManager>()->TryJump(); });
       }},
  };
  float fastest = 0;
  const double begin = time;
  for (double passed = 0; passed < 180; passed = time - begin) {
    for (size_t i = 0; i < fleet.size(); ++i) {
      const double own = passed - double(i) * 0.7;  // they don't all do it at once
      // A turn is due while the remainder is below a sixtieth of a second. With first 2 and
      // interval 7 the second turn falls between 9 and 9.017.
      for (const auto& [first, interval, act] : habits)
        if (own >= first && std::fmod(own - first, interval) < 1 / 60.) act(fleet[i]);
    }
    Step();
    fastest = std::max(fastest, pace());
    mapsSeen.insert(ship->Get<MapZoneManager>()->currentMapId);
  }
  // This lets six more seconds pass, so late consequences of the last acts are judged too.
  EXPECT_EQ(Suspicions(), "");
  WaitUntil([&] { return gold() == goldBefore + earned; });
  EXPECT_NEAR(fastest, 6.81, 0.01) << "the stones were of use";
  EXPECT_EQ(mapsSeen, (std::set<std::string>{"1-1", "1-2", "Revor"}));
  for (TestPlayer& player : players) EXPECT_TRUE(player.IsConnected());
}
