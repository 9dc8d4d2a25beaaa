/*
 * Sinks twenty players, five ways of leaving times four delays, and checks that the killer is
 * credited once for each. Each round logs in a fresh loser, sinks the ship, waits, lets the loser
 * leave or return, and then collects the killer's message. At the end the totals in the database
 * must agree with the messages received.
 */
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "protocol/notice_messages.h"
#include "server/login_test.h"
#include "server/server_respawn_system.h"

namespace {

class PlayerDeathTest : public GameServerTest {
 protected:
  // The damage is far above what a ship can take, and it is dealt on the server in the killer's
  // name, so no aiming or reloading is involved.
  void Sink(const std::string& name) {
    const ShipRouteMove& killer = *ServerShip("killer");
    killer.Get<NpcClickAttack>()->lastCombatTime = server->time;  // or he is sent away as idle
    ServerShip(name)->Get<PlayerHealth>()->TakeDamageFromPlayer(1'000'000, *killer.Owner());
  }
  template <class T>
  T Read(const std::string& sql) {
    return *DatabaseConnection(connectionString).SelectValue<T>(sql);
  }
};

TEST_F(PlayerDeathTest, AKillCountsOnceWhateverTheLoserDoes) {
  std::vector<PvpKillMessage> kills;
  TestPlayer& killer = LogIn("killer");
  {
    WorldScope scope(killer.world);
    NetClient::Current().Handle<PvpKillMessage>([&](auto& kill) { kills.push_back(kill); });
  }
  TestPlayer* other = nullptr;  // a second program of the loser's
  const struct {
    const char* way;
    std::function<void(TestPlayer& loser, const std::string& name)> leave;
    // INFINITY stands for a way that brings no respawn, so that both comparisons with it below are
    // false.
    double backAfter = INFINITY;  // seconds since the ship was sunk
  } cases[] = {
      {"line",
       [](TestPlayer& loser, auto&) {
         WorldScope scope(loser.world);
         NetClient::Current().Disconnect();
       }},
      {"logout", [](TestPlayer& loser, auto&) { loser.Send(LogoutRequestMessage{}); }},
      {"login", [&](TestPlayer&, auto& name) { other->SendLogin(name, "secret"); }},
      {"respawn", [](TestPlayer& loser, auto&) { loser.Send(RespawnRequestMessage{}); }, 1.1},
      {"operator",
       [&](TestPlayer&, auto& name) {
         server->FindFirst<ServerRespawnSystem>()->ReturnToSea(*ServerShip(name)->Owner(), 100);
       },
       0},
  };
  int64_t points = 0;
  for (const auto& [way, leave, backAfter] : cases)
    for (const double delay : {0.0, 0.2, 0.9, 1.5}) {
      // Gives names such as respawn0, respawn2, respawn9 and respawn15. As no name returns, the
      // log must hold 20 different victims.
      const std::string name = Concat(way, int(delay * 10));
      SCOPED_TRACE(name);
      TestPlayer& loser = LogIn(name);
      if (name.starts_with("login")) {
        other = &Connect();
        other->Send(NonceRequestMessage{name});
        // The nonce is fetched before the sinking, so that the login itself can go out exactly at
        // the chosen delay.
        WaitUntil([&] { return !other->nonce.empty(); });
      }
      kills.clear();
      Sink(name);
      StepFor(delay);
      leave(loser, name);
      StepFor(0.1);
      // A respawn asked for after 0.9 seconds is not granted yet, as 0.9 < 1.1, but one after 1.5
      // seconds is. The early wish is kept and must be fulfilled by the second check.
      EXPECT_EQ(loser.WasTold("Respawn successful!"), delay >= backAfter);
      WaitUntil([&] { return !kills.empty(); });
      StepFor(2);
      EXPECT_EQ(loser.WasTold("Respawn successful!"), backAfter < INFINITY);
      ASSERT_EQ(kills.size(), 1);
      EXPECT_EQ(kills[0].victimName, name);
      EXPECT_GT(kills[0].battlePoints, 0);
      points += kills[0].battlePoints;
      // Destroys the loser and the second program, so neither may be used after this.
      players.remove_if([&](TestPlayer& player) { return &player != &killer; });
    }
  WaitUntil([&] { return Stored<int>("player_kills", "killer") >= 20; });
  // Leaves time for a surplus kill to be stored, which the exact counts below would then show.
  StepFor(2);
  EXPECT_EQ(Stored<int>("player_kills", "killer"), 20);
  EXPECT_EQ(Stored<int64_t>("battle_points", "killer"), points);
  EXPECT_EQ(Read<int>("SELECT COUNT(*) FROM bp_kill_log"), 20);
  EXPECT_EQ(Read<int>("SELECT COUNT(DISTINCT victim_id) FROM bp_kill_log"), 20);
}

}  // namespace
