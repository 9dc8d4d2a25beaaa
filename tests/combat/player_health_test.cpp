/*
 * Checks what PlayerHealth does with damage, from armour through death to the return of the ship.
 * Damage is dealt straight to the server's component, while the messages it causes are collected
 * in the clients' worlds. Death has two stages: the ship first lies where it was sunk, and about a
 * second later it is moved to the death zone. The tests step to either side of that move, since a
 * respawn before it calls it off.
 */
#include "combat/player_health.h"

#include <set>

#include "net/record.h"
#include "player/player_inventory.h"
#include "protocol/notice_messages.h"
#include "protocol/presence_messages.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

struct PlayerHealthTest : testing::Test {
  template <class M>
  void Listen(World& client, std::vector<M>& received) {
    // The handler belongs to the world that is current when it is set. It keeps a reference to the
    // vector, which must outlive the messages.
    WorldScope scope(client);
    NetClient::Current().Handle<M>([&](M& message) { received.push_back(message); });
  }

  Sea sea;
  World &victim = sea.Join(), &killer = sea.Join();
  ShipRouteMove &ship = sea.ServerShip(victim), &killerShip = sea.ServerShip(killer);
  PlayerHealth& health = *ship.Get<PlayerHealth>();
  Connection& attacker = *killerShip.Owner();
};

TEST_F(PlayerHealthTest, ArmourSoftensAllButRockets) {
  auto& inventory = *ship.Get<PlayerInventory>();
  inventory.AddEquipment("equip_armor", 4);
  inventory.SetEquipmentActive("equip_armor", true);
  // The results fit a tenth off with halves rounded to the even number: 4.5 gives 4 and 13.5 gives
  // 14, and further down 22.5 gives 22.
  for (auto [damage, taken] : {std::pair(1, 1), {5, 4}, {15, 14}}) {
    const auto hit = health.TakeDamageFromNpc(damage, "Marrow", 100);
    EXPECT_TRUE(hit.armorUsed);
    EXPECT_EQ(hit.damage, taken);
  }
  // The three hits above used up three of the four plates. The rocket takes none, so the last one
  // is left for the next shot.
  EXPECT_EQ(health.TakeRocketDamage(25, attacker).damage, 25);
  EXPECT_EQ(health.TakeDamageFromPlayer(25, attacker).damage, 22);
  EXPECT_EQ(health.TakeDamageFromPlayer(25, attacker).damage, 25) << "the armour is used up";
  EXPECT_EQ(health.hp, 15000 - 1 - 4 - 14 - 25 - 22 - 25);
}

TEST_F(PlayerHealthTest, ASunkShipGoesToTheDeathZoneAndItsKillerIsTold) {
  std::vector<PlayerDeathMessage> deaths;
  std::vector<PvpKillMessage> kills;
  Listen(victim, deaths);
  Listen(killer, kills);
  ship.SetPlayerInfo("Anne", 7);
  killerShip.SetPlayerInfo("Mary", 8);
  killerShip.Get<PlayerHealth>()->hp = 7000;
  ship.GetObject().SetPosition({3, 4});

  health.TakeDamageFromNpc(10, "Marrow", 50);
  // The result is what was really taken: 15000 - 10 leaves 14990, however hard the shot. A sunk
  // ship takes nothing more.
  EXPECT_EQ(health.TakeDamageFromPlayer(20000, attacker).damage, 14990);
  EXPECT_EQ(health.TakeDamageFromPlayer(1, attacker).damage, 0);
  sea.StepFor(0.3);
  ASSERT_EQ(deaths.size(), 1);
  EXPECT_EQ(deaths[0].attackerName, "Mary");
  // The killer has 7000 of 15000 hit points, or 46.7 percent, which is rounded up.
  EXPECT_EQ(deaths[0].attackerHpPercent, 47);
  EXPECT_EQ(ship.Get<MapZoneManager>()->currentMapId.Get(), "1-1");
  // The victim hears of it at once, but the killer has to wait until the ship is moved.
  EXPECT_TRUE(kills.empty());

  sea.StepFor(1);
  EXPECT_EQ(ship.Get<MapZoneManager>()->currentMapId.Get(), "Revor");
  ASSERT_EQ(kills.size(), 1);
  EXPECT_EQ(kills[0].victimName, "Anne");
  EXPECT_EQ(health.deathMapId, "1-1");
  EXPECT_EQ(health.deathPosX, 3);
  EXPECT_EQ(PlayerHealth::GetRememberedDeathMessage(7).attackerName, "Mary");
  EXPECT_FALSE(sea.OwnShip(victim).Get<BoxCollider>()->IsEnabled());

  // Healing does not raise a sunk ship; that takes ServerRespawn, which cuts 99999 down to the
  // maximum.
  health.Heal(100);
  EXPECT_EQ(health.hp, 0);
  health.ServerRespawn(99999);
  sea.StepFor(0.2);
  EXPECT_EQ(health.hp, 15000);
  EXPECT_FALSE(PlayerHealth::GetRememberedDeathMessage(7).attackerName);
  EXPECT_TRUE(sea.OwnShip(victim).Get<BoxCollider>()->IsEnabled());
}

TEST_F(PlayerHealthTest, WhoseLastHitWasNotDeadlyGetsNoCredit) {
  std::vector<PvpKillMessage> kills;
  Listen(killer, kills);
  health.TakeDamageFromPlayer(100, attacker);
  // The shot before took only 100, so it is this hit that sinks the ship.
  health.TakeDamageFromNpc(20000, "Marrow", 50);
  sea.StepFor(1.5);
  EXPECT_TRUE(health.isDead);
  EXPECT_TRUE(kills.empty());
}

TEST_F(PlayerHealthTest, WhoIsRevivedAtOnceStays) {
  health.TakeDamage(20000);
  // Half a second is too short for the move to the death zone, so it is still pending when the
  // ship is revived.
  sea.StepFor(0.5);
  health.ServerRespawn(100);
  sea.StepFor(1);
  EXPECT_EQ(ship.Get<MapZoneManager>()->currentMapId.Get(), "1-1");
}

TEST_F(PlayerHealthTest, WrecksLieAllOverTheDeathZone) {
  const Bounds zone = MapZoneManager::GetMapBounds("Revor")->WorldBounds();
  std::set<std::pair<float, float>> places;
  for (int i = 0; i < 30; ++i) {
    health.TakeDamage(20000);
    sea.StepFor(1.2);
    const Vec3 place = ship.GetObject().Position();
    places.emplace(place.x, place.y);
    // Wrecks keep at least 2.5 away from each edge of the zone.
    const Vec3 room = zone.halfSize - Vec3(2.5f, 2.5f);
    EXPECT_LE(std::abs(place.x - zone.center.x), room.x);
    EXPECT_LE(std::abs(place.y - zone.center.y), room.y);
    // A sunk ship takes no damage, so it must be revived before the next round can sink it.
    health.ServerRespawn(100);
  }
  // Allows for a few places that happen to coincide.
  EXPECT_GT(places.size(), 25);
}
