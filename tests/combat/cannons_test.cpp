#include "client/hud/ammo_selection_ui.h"
#include "combat/cannon_muzzle_flash.h"
#include "combat/cannonball_projectile.h"
#include "combat/fire_control.h"
#include "combat/flare_projectile.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

struct CannonsTest : testing::Test {
  using Items = std::vector<std::pair<const char*, int>>;

  World& Join(Vec2 place, WorldSetup setup = {}) {
    World& client = sea.Join(setup);
    sea.ServerShip(client).SetPlayerInfo("Anne", int(sea.clients.size()));
    Place(client, place);
    return client;
  }
  void Place(World& client, Vec2 place) {
    sea.ServerShip(client).ForceTeleportSnap(Vec3(place), 0);
  }
  template <class T>
  T& Part(World& client) {
    return *sea.ServerShip(client).Get<T>();
  }
  void Mount(World& client, const Items& cannons) {
    auto& inventory = Part<PlayerInventory>(client);
    inventory.MoveAllToStorage();
    for (const auto& [cannon, count] : cannons) EXPECT_TRUE(inventory.AddToActive(cannon, count));
  }
  NpcShip& SpawnNpc(Vec2 place, int hp = 1'000'000'000) {
    Object& object = sea.server.Instantiate(*sea.server.Template("NpcSloop"), Vec3(place));
    auto& ship = *object.Get<NpcShip>();
    ship.mapId = "1-1";
    ship.hp = ship.maxHp = hp;
    ship.npcAttackRange = 0.01f;  // it bears it patiently
    NetServer::Current().Spawn(object);
    sea.server.Destroy(object.Get<NpcAutoWander_UseShipRouteMove>());
    sea.Step();
    return ship;
  }
  void Fire(World& client, const NetComponent& target, const char* ammo) {
    WorldScope scope(client);
    auto& cannons = *sea.OwnShip(client).Get<NpcClickAttack>();
    NetIdentity* seen = FindSpawned(target.NetId());
    if (target.Get<NpcShip>())
      cannons.CmdAttackNpc(seen, ammo);
    else
      cannons.CmdAttackPlayer(seen, ammo);
  }

  Sea sea;
};

TEST_F(CannonsTest, AVolleyDoesWhatTheLoadoutPromises) {
  struct Case {
    const char* name;
    Items cannons;
    const char* ammo;
    bool isElite;
    int rounds, least, most, elitePoints;
    double reload;
  };
  const Case cases[] = {
      {"50-pounders", {{"cannon_50pound", 25}}, "ammo_explosive", false, 25, 1662, 1750, 25, 2.5},
      {"30-pounders", {{"cannon_30pound", 25}}, "ammo_hollow", false, 25, 342, 360, 0, 7},
      {"all that helps",
       {{"cannon_50pound", 40}, {"cannon_30pound", 35}},
       "ammo_flares",
       true,
       75,
       4820,
       5075,
       75,
       4.6},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    World& client = Join({0, 0});
    NpcShip& target = SpawnNpc({2, 0});
    auto& inventory = Part<PlayerInventory>(client);
    auto& elite = Part<PlayerElite>(client);
    const int volleys = 200;
    if (c.isElite) {
      elite.UnlockElite(1);
      elite.SetEquippedElite(1);
      inventory.AddBooster("booster_gunner", 1);
      inventory.AddEquipment("equip_gunpowder", volleys);
      inventory.SetEquipmentActive("equip_gunpowder", true);
    }
    Mount(client, c.cannons);
    inventory.AddAmmo(c.ammo, volleys * c.rounds + 10);
    int crits = 0, lowest = INT32_MAX, highest = 0;
    for (int i = 0; i < volleys; ++i) {
      const int before = target.hp;
      Fire(client, target, c.ammo);
      sea.Step();
      sea.Step();
      int damage = before - target.hp;
      if (damage > c.most) {
        ++crits;
        EXPECT_EQ(damage % 2, 0);
        damage /= 2;
      }
      lowest = std::min(lowest, damage);
      highest = std::max(highest, damage);
      EXPECT_EQ(inventory.GetAmmoCount(c.ammo), (volleys - 1 - i) * c.rounds + 10);
      sea.server.Step(c.reload);
    }
    EXPECT_GE(lowest, c.least);
    EXPECT_LE(highest, c.most);
    EXPECT_LT(highest - lowest, c.most - c.least + 1);
    EXPECT_GT(highest - lowest, (c.most - c.least) * 8 / 10);
    EXPECT_NEAR(crits, volleys / 12, 12);
    EXPECT_EQ(elite.elitePoints, volleys * c.elitePoints);
    EXPECT_EQ(inventory.GetEquipmentCount("equip_gunpowder"), 0);

    Fire(client, target, c.ammo);
    sea.Step();
    sea.Step();
    EXPECT_EQ(inventory.GetAmmoCount(c.ammo), 0) << "the last ten rounds";
  }
}

}  // namespace
