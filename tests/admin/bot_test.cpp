/*
 * Follows one bot of the server through its dealings with a player: it sails up, shoots, flees
 * when its hull is low and vanishes when the bots are cleared. The steps build on each other,
 * because the player's hp is compared with the sum of all hits so far.
 */
#include <gtest/gtest.h>

#include "admin/bot_manager.h"
#include "combat/player_health.h"
#include "player/player_inventory.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

class BotTest : public GameServerTest {};

TEST_F(BotTest, HuntsPlayersAndFleesFromThem) {
  LogIn("anne");
  ShipRouteMove* anne = ServerShip("anne");
  auto& manager = *server->FindFirst<BotManager>();
  manager.SpawnBots(2);
  ShipRouteMove *bot = ServerShip("[BOT] 0001"), *other = ServerShip("[BOT] 0002");
  // Bots count downwards, so the second has the id -2.
  EXPECT_EQ(other->playerId, -2);
  EXPECT_EQ(bot->Get<MapZoneManager>()->currentMapId, "1-1");
  other->Get<PlayerHealth>()->TakeDamage(1000000);  // leave them alone

  const Vec2 place = anne->GetObject().Position().XY();
  bot->ForceTeleportSnap(Vec3(place + Vec2{15, 0}), 0);
  auto* health = anne->Get<PlayerHealth>();
  const int whole = health->hp;
  // Ends at the first hit, or after a minute without one.
  for (int i = 0; i < 600 && health->hp == whole; ++i) StepFor(0.1);
  EXPECT_EQ(health->hp, whole - 600);
  EXPECT_NEAR(Distance(bot->GetObject().Position().XY(), place), 4, 1);
  anne->Get<PlayerInventory>()->AddEquipment("equip_armor", 5);
  anne->Get<PlayerInventory>()->armorActive = true;
  // The next shot falls between 6.7 and 7.3 seconds after the first. The armour takes a tenth off
  // it, 540 instead of 600.
  StepFor(6.7);
  EXPECT_EQ(health->hp, whole - 600);
  StepFor(0.6);
  EXPECT_EQ(health->hp, whole - 600 - 540);

  // Hurt this badly, the bot must open the distance from about 4 to more than 10.
  bot->Get<PlayerHealth>()->hp = 2000;
  StepFor(5);
  EXPECT_GT(Distance(bot->GetObject().Position().XY(), place), 10);
  manager.ClearAllBots();
  StepFor(0.1);
  EXPECT_EQ(ServerShip("[BOT] 0001"), nullptr);
}
