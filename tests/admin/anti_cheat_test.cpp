#include <gtest/gtest.h>

#include <fstream>

#include "admin/anti_cheat_system.h"
#include "combat/player_health.h"
#include "engine/process.h"
#include "player/player_currency.h"
#include "server/login_test.h"

namespace {
class AntiCheatTest : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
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
    StepFor(6);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    std::string kinds;
    std::ifstream file(DataDirectory() + "/Logs/suspicious_activity_" +
                       FormatLocalTime(UtcSeconds(), YearMonthDay) + ".log");
    for (std::string line; std::getline(file, line);) {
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
  rules->autoKickEnabled = false;
  for (int i = 0; i < 3; ++i) {
    purse->gold = gold + 1;
    StepFor(1.2);
    EXPECT_EQ(purse->gold, gold);
  }
  health->hp = 5000;
  StepFor(0.2);
  health->hp = 5400;
  StepFor(0.2);
  EXPECT_EQ(health->hp, 5000);
  const Vec3 home = ship->GetObject().Position();
  ship->GetObject().SetPosition(home + Vec3(3, 0));
  EXPECT_EQ(Suspicions(),
            "GOLD_MANIPULATION GOLD_MANIPULATION GOLD_MANIPULATION HEALTH_HACK "
            "SPEED_HACK TELEPORT ");
  EXPECT_TRUE(IsThere());

  rules->autoKickEnabled = true;
  purse->gold = gold + 1;
  StepFor(2);
  EXPECT_FALSE(IsThere());
}

TEST_F(AntiCheatTest, TheFifthJumpInARowIsOneTooMany) {
  for (int i = 1; i <= 5; ++i) {
    EXPECT_TRUE(IsThere()) << i;
    ship->GetObject().SetPosition(ship->GetObject().Position() + Vec3(i % 2 ? 3 : -3, 0));
    StepFor(0.5);
  }
  EXPECT_FALSE(IsThere());
}

TEST_F(AntiCheatTest, HonestPlayersNeverNotice) {
  auto& database = *server->FindFirst<DatabaseManager>();
  const int gold = purse->gold;
  for (const Vec2 way : {Vec2{9, 0}, Vec2{0, 6}, Vec2{-9, -3}, Vec2{5, 5}}) {
    ship->ServerSetTarget(ship->GetObject().Position().XY() + way);
    StepFor(1.5);
    ship->speedMultiplier = ship->speedMultiplier == 1 ? 0.3f : 1.f;  // sails fall and rise
    StepFor(1.5);
  }
  database.AddPlayerRewardAsync(ship->playerId, 1000, 0, 50);
  health->TakeDamage(health->hp);  // with the reward not looked at yet
  StepFor(5);
  database.AddPlayerRewardAsync(ship->playerId, 1000, 10, 50);
  StepFor(10);
  players.front().Send(RespawnRequestMessage{});
  StepFor(10);
  EXPECT_EQ(Suspicions(), "");
  EXPECT_EQ(purse->gold, gold + 2000);
  EXPECT_TRUE(IsThere());
}
