/*
 * Steps a server with 300 registered ships that note the seconds passed to them, to show that they
 * share the ticks without losing time, and that they rest until a player joins.
 */
#include <gtest/gtest.h>

#include "npc/npc_ship.h"
#include "npc/server_entity_tick_manager.h"
#include "server/lone_server.h"

struct ThinkingShip : NpcShip {
  void ServerTickNpc(float seconds) override { ticks.push_back(seconds); }
  std::vector<float> ticks;
};

TEST(EntityTicks, ShipsTakeTurnsWhileSomebodyIsAtSea) {
  LoneServer lone;
  std::vector<ThinkingShip*> ships;
  for (int i = 0; i < 300; ++i) {
    ships.push_back(&lone.world.Create("Npc").Add<ThinkingShip>());
    ServerEntityTickManager::RegisterNpc(*ships.back());
  }
  const auto stepFor = [&](double seconds) {
    for (double end = lone.world.time + seconds; lone.world.time < end;) lone.world.Step(0.01);
  };
  stepFor(1);
  EXPECT_TRUE(ships[0]->ticks.empty()) << "nobody is there to see them";

  lone.Join(lone.Make({}));
  stepFor(0.3);
  // One ship is destroyed while still registered, the other is unregistered but stays alive so
  // that its ticks can be read. The pointer to the first is dead from here on, so the loops below
  // start at 2 or later.
  lone.world.Destroy(&ships[0]->GetObject());
  ServerEntityTickManager::UnregisterNpc(*ships[1]);
  const size_t before = ships[1]->ticks.size();
  stepFor(10);
  EXPECT_EQ(ships[1]->ticks.size(), before);
  for (size_t i = 2; i < ships.size(); ++i) {
    float sum = 0, longest = 0;
    for (float seconds : ships[i]->ticks) sum += seconds, longest = std::max(longest, seconds);
    // The ships were at work for 0.3 + 10 seconds. What has passed since a ship's last tick is not
    // yet in its sum, hence the tolerance.
    EXPECT_NEAR(sum, 10.2f, 0.35f) << "no time is lost";
    EXPECT_LT(longest, 0.3f);
  }

  // However few there are, each thinks once in its turn.
  for (size_t i = 3; i < ships.size(); ++i) lone.world.Destroy(&ships[i]->GetObject());
  ships[2]->ticks.clear();
  stepFor(1);
  // One turn lasts 0.08 seconds, so 11 to 14 ticks pass.
  EXPECT_NEAR(double(ships[2]->ticks.size()), 1 / 0.08, 1.5);
}
