/*
 * Lets one player sink another with cannons and follows the damage into the database. Both are put
 * on the same spot of a map where they may fight, and Anne's client repeats the attack until the
 * server reports Bob dead.
 */
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "player/player_inventory.h"
#include "protocol/notice_messages.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

struct PvpTest : GameServerTest {};

TEST_F(PvpTest, TheDamageThatWasDoneIsRemembered) {
  TestPlayer &anne = LogIn("anne"), &bob = LogIn("bob");
  std::string sunk;
  {
    WorldScope own(anne.world);
    NetClient::Current().Handle<PvpKillMessage>(
        [&](auto& message) { sunk = message.victimName.value_or(""); });
  }
  for (const char* name : {"anne", "bob"})
    ServerShip(name)->Get<MapZoneManager>()->ServerTeleportToMap("2-1", 300, 0.25f);
  auto& bag = *ServerShip("anne")->Get<PlayerInventory>();
  bag.AddToActive("cannon_50pound", 25);
  bag.AddAmmo("ammo_hollow", 1000);
  auto& health = *ServerShip("bob")->Get<PlayerHealth>();
  health.hp = 1000;  // the second volley does less than it could
  StepFor(1);
  // An order given during the reload does no harm, so it is simply repeated every 0.2 seconds.
  while (!health.isDead) {
    WorldScope own(anne.world);
    anne.Ship()->Get<NpcClickAttack>()->CmdAttackPlayer(anne.Ship("bob")->Identity(),
                                                        "ammo_hollow");
    StepFor(0.2);
  }
  // The sum is the 1000 hit points Bob had, without the surplus of the last volley.
  WaitUntil([&] { return Stored<int>("pvp_damage_total", "anne") == 1000; });
  WaitUntil([&] { return sunk == "bob"; });
  EXPECT_EQ(bob.sunkBy, "anne");
}
