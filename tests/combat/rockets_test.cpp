/*
 * Checks both kinds of rocket, the plain one and Elmo's Fire, from the order to the hit and the
 * effects on screen. Fire sends a command from the shooter's client, and a drop in the shooter's
 * stock tells that the server accepted it. Each kind has a pause of eight seconds of its own, so
 * the tests step past it wherever a refusal must have another reason. Later tests cover the
 * slowing of ships, the hotbar with its notices, and what other clients are shown.
 */
#include "client/hud/notices.h"
#include "combat/elmo_lightning_effect.h"
#include "combat/elmo_projectile.h"
#include "combat/elmo_slow_debuff.h"
#include "combat/fight.h"
#include "combat/fire_control.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/rocket_attack_system.h"
#include "combat/rocket_projectile.h"
#include "player/player_inventory.h"
#include "world/npc_route_move.h"

namespace {

constexpr char rocket[] = "rocket_basic", elmo[] = "rocket_elmo";

struct RocketsTest : testing::Test {
  struct Order {
    const char* rocketId;
    const NetComponent& target;
  };
  // The command goes by whether the target is an NPC ship or a player. The target is named by the
  // client's copy of it, so the client must already see it.
  void Fire(Fight& sea, World& client, const Order& order) {
    auto& rockets = sea.Own<RocketAttackSystem>(client);
    NetIdentity& target = sea.Seen(client, order.target);
    const bool isNpc = target.Get<NpcShip>();
    sea.Order(client, [&] {
      // Compares addresses and not text, so callers must pass the constants rocket and elmo
      // themselves.
      if (order.rocketId == elmo)
        isNpc ? rockets.CmdFireElmoAtNpc(target) : rockets.CmdFireElmoAtPlayer(target);
      else
        isNpc ? rockets.CmdFireRocketAtNpc(target) : rockets.CmdFireRocketAtPlayer(target);
    });
  }
  void Load(Fight& sea, World& client, int count = 10) {
    sea.Part<PlayerInventory>(client).AddRocket(rocket, count);
    sea.Part<PlayerInventory>(client).AddRocket(elmo, count);
  }
  int CountIn(Fight& sea, World& client) {
    const auto& bag = sea.Part<PlayerInventory>(client);
    return bag.GetRocketCount(rocket) + bag.GetRocketCount(elmo);
  }
};

TEST_F(RocketsTest, HitHardWhateverTheArmour) {
  Fight sea;
  World &shooter = sea.Join({0, 0}), &victim = sea.Join({6.9f, 0});
  Load(sea, shooter, 20);
  auto& health = sea.Part<PlayerHealth>(victim);
  auto& armour = sea.Part<PlayerInventory>(victim);
  armour.AddEquipment("equip_armor", 1);
  armour.SetEquipmentActive("equip_armor", true);
  int least = INT32_MAX, most = 0;
  for (int i = 0; i < 20; ++i) {
    // A rocket takes about 5000, so without this the fourth one would find the ship sunk.
    health.hp = 15000;
    Fire(sea, shooter, {rocket, health});
    least = std::min(least, 15000 - health.hp);
    most = std::max(most, 15000 - health.hp);
    // Outlasts the pause before the next rocket.
    sea.server.Step(8);
  }
  EXPECT_GE(least, 5000);
  EXPECT_LE(most, 5100);
  // The damage is drawn anew for each shot, and twenty draws between 5000 and 5100 should lie
  // further apart than this.
  EXPECT_GT(most - least, 50);
  // Rockets neither suffer from the armour nor wear it out.
  EXPECT_EQ(armour.GetEquipmentCount("equip_armor"), 1);
  // A hit puts both sides in combat at the same moment.
  EXPECT_EQ(sea.Part<NpcClickAttack>(victim).lastCombatTime,
            sea.Part<NpcClickAttack>(shooter).lastCombatTime);
}

TEST_F(RocketsTest, EachKindHasItsOwnPause) {
  Fight sea;
  World& shooter = sea.Join({0, 0});
  NpcShip& target = sea.SpawnNpc({3, 0});
  Load(sea, shooter);
  const auto& own = sea.Own<RocketAttackSystem>(shooter);
  const auto isAccepted = [&](const char* rocketId) {
    const int before = CountIn(sea, shooter);
    Fire(sea, shooter, {rocketId, target});
    return CountIn(sea, shooter) < before;
  };
  EXPECT_TRUE(isAccepted(rocket));
  sea.StepFor(4);
  EXPECT_TRUE(isAccepted(elmo));
  sea.StepFor(3.8);
  {
    WorldScope scope(shooter);
    // The plain rocket has at most 8 - 4 - 3.8 = 0.2 seconds to go and the fire at most 8 - 3.8 =
    // 4.2. The expected values are slightly lower, as the orders take time too.
    EXPECT_NEAR(own.CooldownRemaining(rocket), 0.12, 0.05);
    EXPECT_NEAR(own.CooldownRemaining(elmo), 4.15, 0.05);
  }
  EXPECT_FALSE(isAccepted(rocket));
  sea.StepFor(0.15);
  EXPECT_TRUE(isAccepted(rocket));
  EXPECT_FALSE(isAccepted(elmo));
}

TEST_F(RocketsTest, RefusedShotsCostNothing) {
  // Rockets at players and fire at anything are refused on 1-2, while 2-1 allows both.
  for (const char* mapId : {"1-2", "2-1"}) {
    SCOPED_TRACE(mapId);
    Fight sea(mapId);
    // Reach is shorter along y than along x: a player 5 away along y is too far, though a plain
    // rocket reaches 6.9 along x.
    World &shooter = sea.Join({0, 0}), &near = sea.Join({0, 3.4f}), &far = sea.Join({0, 5});
    NpcShip &npc = sea.SpawnNpc({4.9f, 0}), &farNpc = sea.SpawnNpc({7.1f, 0});
    Load(sea, shooter);
    const bool isPeaceful = sea.mapId == "1-2";
    const auto& own = sea.Part<PlayerHealth>(shooter);
    const auto& player = sea.Part<PlayerHealth>(near);
    const auto& farPlayer = sea.Part<PlayerHealth>(far);
    const struct {
      const char* what;
      Order order;
      bool isAccepted;
    } cases[] = {
        {"itself", {rocket, own}, false},
        {"itself", {elmo, own}, false},
        {"a far player", {rocket, farPlayer}, false},
        {"a far player", {elmo, farPlayer}, false},
        {"a far ship", {rocket, farNpc}, false},
        {"a far ship", {elmo, farNpc}, false},
        {"a player", {rocket, player}, !isPeaceful},
        {"a player", {elmo, player}, !isPeaceful},
        {"a ship", {rocket, npc}, true},
        {"a ship", {elmo, npc}, !isPeaceful},
    };
    for (const auto& [what, order, isAccepted] : cases) {
      const int before = CountIn(sea, shooter);
      Fire(sea, shooter, order);
      // The bool counts as 0 or 1, which is exactly the number of rockets that should be gone.
      EXPECT_EQ(before - CountIn(sea, shooter), isAccepted) << order.rocketId << " at " << what;
      // Without this wait a later row could be refused for the pause alone.
      sea.server.Step(8);
    }
    sea.Part<PlayerHealth>(shooter).TakeDamage(20000);
    Fire(sea, shooter, {rocket, npc});
    // Of 20 rockets, the table used one on the peaceful map and four on the other, and this last
    // shot must not use another.
    EXPECT_EQ(CountIn(sea, shooter), isPeaceful ? 19 : 16) << "by a sunk player";
  }
}

TEST_F(RocketsTest, FireSlowsAShipOnceForFiveSeconds) {
  Fight sea;
  World &first = sea.Join({0, 0}), &second = sea.Join({0, 1}), &victim = sea.Join({3, 0});
  NpcShip& npc = sea.SpawnNpc({3, 1});
  Load(sea, first), Load(sea, second);
  const auto& ship = sea.ServerShip(victim);
  const auto& mover = *npc.Get<NpcRouteMove>();
  const auto speed = [&] { return ship.fieldsPerSecond * ship.speedMultiplier; };
  EXPECT_NEAR(speed(), 3.90, 0.005);
  Fire(sea, first, {elmo, ship});
  Fire(sea, second, {elmo, npc});
  // Fire takes off 30 percent: 3.90 * 0.7 = 2.73.
  EXPECT_NEAR(speed(), 2.73, 0.005);
  EXPECT_FLOAT_EQ(mover.speedMultiplier, 0.7f);
  sea.StepFor(3);
  Fire(sea, second, {elmo, ship});  // it has to wait
  sea.StepFor(1.8);
  EXPECT_NEAR(speed(), 2.73, 0.005);
  // Now 5.1 seconds have passed since the hit. The refused shot in between has not prolonged the
  // effect.
  sea.StepFor(0.3);
  EXPECT_NEAR(speed(), 3.90, 0.005);
  EXPECT_FLOAT_EQ(mover.speedMultiplier, 1);

  // Brings the time since the first shots to 8.6 seconds, so both players may fire again.
  sea.StepFor(3.5);
  Fire(sea, first, {elmo, ship});
  sea.StepFor(3);
  Fire(sea, second, {elmo, ship});
  // Two effects at once would give 3.90 * 0.49 = 1.91.
  EXPECT_NEAR(speed(), 2.73, 0.005) << "not twice as slow";
  sea.StepFor(4.8);
  // This is 7.8 seconds after the first hit but 4.8 after the second, so a new hit starts the five
  // seconds afresh.
  EXPECT_NEAR(speed(), 2.73, 0.005);
  sea.StepFor(0.3);
  EXPECT_NEAR(speed(), 3.90, 0.005);
}

TEST_F(RocketsTest, GoAtWhatTheCannonsAimAt) {
  Fight sea("1-2");
  World& client = sea.Join({0, 0}, {.headless = false});
  NpcShip &near = sea.SpawnNpc({3, 0}), &far = sea.SpawnNpc({8, 0});
  Load(sea, client);
  sea.StepFor(1);
  // Returns how many rockets were used. Selecting and firing go into one order, and null clears
  // the selection.
  const auto use = [&](const char* rocketId, const NpcShip* target) {
    const int before = CountIn(sea, client);
    sea.Order(client, [&] {
      sea.Own<FireControl>(client).Select(target ? &sea.Seen(client, *target) : nullptr);
      sea.Own<RocketAttackSystem>(client).ActivateRocketFromHotbar(rocketId);
    });
    return before - CountIn(sea, client);
  };
  TakeNotices(client);
  const struct {
    const char* rocketId;
    const NpcShip* target;
    int used;
    const char* notice;
  } cases[] = {{rocket, nullptr, 0, "Select a target first."},
               {rocket, &far, 0, "Too far away."},
               {rocket, &near, 1, ""},
               {rocket, &near, 0, ""},  // too soon
               {elmo, &near, 0, "Elmo's Fire is disabled in maps 1-1 and 1-2."}};
  for (const auto& c : cases) {
    EXPECT_EQ(use(c.rocketId, c.target), c.used) << c.notice;
    EXPECT_EQ(TakeNotices(client), c.notice);
    // The same wish again at once must stay silent, whether it failed before or has just begun the
    // pause.
    use(c.rocketId, c.target);
    EXPECT_EQ(TakeNotices(client), "") << "not twice at once";
    sea.StepFor(1.5);
  }
  EXPECT_LT(near.hp, near.maxHp);
}

template <class T>
int CountShown(World& client) {
  int count = 0;
  client.ForEach<T>([&](T&) { ++count; });
  return count;
}

TEST_F(RocketsTest, EverybodyOnTheMapSeesThem) {
  Fight sea;
  const WorldSetup screen{.headless = false};
  World &shooter = sea.Join({0, 0}, screen), &watcher = sea.Join({0, 2}, screen);
  NpcShip& target = sea.SpawnNpc({4, 0});
  Load(sea, shooter);
  Fire(sea, shooter, {rocket, target});
  for (World* client : {&shooter, &watcher}) EXPECT_EQ(CountShown<RocketProjectile>(*client), 1);
  // Over a distance of 4 the rocket flies for about a second: it is still there after 0.9 and gone
  // after 1.1.
  sea.StepFor(0.9);
  EXPECT_EQ(CountShown<RocketProjectile>(watcher), 1);
  sea.StepFor(0.2);
  EXPECT_EQ(CountShown<RocketProjectile>(watcher), 0);

  Fire(sea, shooter, {elmo, target});
  EXPECT_EQ(CountShown<ElmoProjectile>(watcher), 1);
  sea.StepFor(0.7);
  // The lightning starts when the fire arrives, between 0.7 and 0.9 seconds after the shot, and
  // takes the projectile's place.
  EXPECT_EQ(CountShown<ElmoLightningEffect>(watcher), 0);
  sea.StepFor(0.2);
  EXPECT_EQ(CountShown<ElmoProjectile>(watcher), 0);
  EXPECT_EQ(CountShown<ElmoLightningEffect>(watcher), 1);
  // Whoever joins after the hit is shown the lightning as well, and loses it together with the
  // others.
  World& late = sea.Join({0, -2}, screen);
  EXPECT_EQ(CountShown<ElmoLightningEffect>(late), 1);
  sea.StepFor(5);
  for (World* client : {&shooter, &watcher, &late})
    EXPECT_EQ(CountShown<ElmoLightningEffect>(*client), 0);
}

}  // namespace
