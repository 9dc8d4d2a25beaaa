/*
 * Fires cannons at ships and players and checks damage, rounds spent, reload, refusals and what
 * the screens show. Equip mounts a loadout on the server's ship; Fire gives the attack command in
 * the client's world and steps until the server has heard it, so the result can be read right
 * after the call. As damage varies by chance, Volleys gathers many shots and checks their limits
 * instead of single values. Between shots the tests let the reload pass, or the next volley would
 * be refused for that reason alone.
 */
#include "combat/npc_click_attack.h"

#include "client/hud/ammo_selection_ui.h"
#include "client/hud/floating_damage_text.h"
#include "client/hud/notices.h"
#include "combat/cannon_muzzle_flash.h"
#include "combat/cannonball_projectile.h"
#include "combat/fight.h"
#include "combat/fire_control.h"
#include "combat/flare_projectile.h"
#include "combat/player_health.h"
#include "combat/repair_projectile.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"

namespace {

constexpr char hollow[] = "ammo_hollow", explosive[] = "ammo_explosive", flares[] = "ammo_flares",
               repair[] = "ammo_repair_l1";
using Cannons = std::vector<std::pair<const char*, int>>;
const Cannons heavy{{"cannon_50pound", 25}};

void Equip(Fight& sea, World& client, const Cannons& cannons, const char* ammo, int rounds) {
  auto& bag = sea.Part<PlayerInventory>(client);
  // Whatever was mounted before goes to storage, so the loadout consists of these cannons alone;
  // each must find room.
  bag.MoveAllToStorage();
  for (const auto& [cannon, count] : cannons) EXPECT_TRUE(bag.AddToActive(cannon, count));
  bag.AddAmmo(ammo, rounds);
}
void Fire(Fight& sea, World& client, const NetComponent& at, const char* ammo) {
  auto& cannons = sea.Own<NpcClickAttack>(client);
  // The command runs in the client's world, so it needs that world's copy of the server's target.
  // Whether this copy is a ship or a player picks the command.
  NetIdentity& target = sea.Seen(client, at);
  sea.Order(client, [&] {
    (target.Get<NpcShip>() ? cannons.CmdAttackNpc : cannons.CmdAttackPlayer)(target, ammo);
  });
}

// The damage of many volleys, those that hit twice as hard counted apart.
struct Volleys {
  int least = INT32_MAX, most = 0, crits = 0;

  // A normal hit stays within limit, so anything above it counts as a double one and is halved
  // before it enters the range. With a limit of 1750, a damage of 3400 adds one to crits and
  // counts as 1700.
  void Add(int damage, int limit) {
    if (damage > limit) {
      ++crits;
      EXPECT_EQ(damage % 2, 0);
      damage /= 2;
    }
    least = std::min(least, damage);
    most = std::max(most, damage);
  }
  void Expect(int low, int high) const {
    EXPECT_GE(least, low);
    EXPECT_LE(most, high);
    // The hits must also fill most of the range: for 1662 to 1750, least and most have to lie more
    // than 70.4 apart, so a constant damage fails.
    EXPECT_GT(most - least, (high - low) * 0.8);
  }
};

TEST(Cannons, DoWhatTheLoadoutPromises) {
  const struct {
    Cannons cannons;
    const char* ammo;
    bool hasAllBonuses;
    int rounds, low, high, elitePoints;
    double reload;
  } cases[] = {
      {heavy, explosive, false, 25, 1662, 1750, 25, 2.5},
      {{{"cannon_30pound", 25}}, hollow, false, 25, 342, 360, 0, 7},
      {{{"cannon_50pound", 40}, {"cannon_30pound", 35}}, flares, true, 75, 4820, 5075, 75, 4.6},
  };
  constexpr int volleys = 200;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.ammo);
    Fight sea;
    World& client = sea.Join({0, 0});
    NpcShip& target = sea.SpawnNpc({2, 0}, 1'000'000'000);
    auto& bag = sea.Part<PlayerInventory>(client);
    auto& elite = sea.Part<PlayerElite>(client);
    if (c.hasAllBonuses) {
      elite.UnlockElite(1);
      elite.SetEquippedElite(1);
      bag.AddBooster("booster_gunner", 1);
      bag.AddEquipment("equip_gunpowder", volleys);
      bag.SetEquipmentActive("equip_gunpowder", true);
    }
    Equip(sea, client, c.cannons, c.ammo, volleys * c.rounds + 10);
    Volleys all;
    for (int i = 0; i < volleys; ++i) {
      const int hp = target.hp, rounds = bag.GetAmmoCount(c.ammo);
      Fire(sea, client, target, c.ammo);
      all.Add(hp - target.hp, c.high);
      EXPECT_EQ(rounds - bag.GetAmmoCount(c.ammo), c.rounds);
      sea.server.Step(c.reload - 0.05);
      Fire(sea, client, target, c.ammo);
      EXPECT_EQ(rounds - bag.GetAmmoCount(c.ammo), c.rounds) << "the cannons are still hot";
      sea.server.Step(0.05);
    }
    all.Expect(c.low, c.high);
    // About 8 in 100 volleys hit double: 16 of 200 are expected and 2 to 30 accepted.
    EXPECT_NEAR(all.crits, volleys * 0.08, volleys * 0.07);
    EXPECT_EQ(elite.elitePoints, volleys * c.elitePoints);
    EXPECT_EQ(bag.GetEquipmentCount("equip_gunpowder"), 0);
    // Ten rounds were added on top of those for 200 volleys, fewer than one volley needs; the
    // cannons fire with them all the same.
    Fire(sea, client, target, c.ammo);
    EXPECT_EQ(bag.GetAmmoCount(c.ammo), 0) << "the last ten";
  }
}

TEST(Cannons, SpendArmourOfPlayers) {
  Fight sea;
  World &shooter = sea.Join({0, 0}), &victim = sea.Join({6.9f, 0});
  auto& health = sea.Part<PlayerHealth>(victim);
  auto& armour = sea.Part<PlayerInventory>(victim);
  constexpr int volleys = 60;
  Equip(sea, shooter, heavy, hollow, 2 * volleys * 25);
  for (const bool hasArmour : {false, true}) {
    // The first pass leaves its 60 pieces unused and the second adds 60 more, of which each volley
    // spends one. So 60 of 120 remain at the end.
    armour.AddEquipment("equip_armor", volleys);
    armour.SetEquipmentActive("equip_armor", hasArmour);
    Volleys all;
    for (int i = 0; i < volleys; ++i) {
      health.hp = 15000;
      Fire(sea, shooter, health, hollow);
      const int damage = 15000 - health.hp;
      // Double hits are left out: a normal one makes 750 at most, a double one at least 2 * 641 =
      // 1282, so 1000 parts them.
      if (damage < 1000) all.Add(damage, 1000);
      sea.server.Step(2.5);
    }
    hasArmour ? all.Expect(641, 675) : all.Expect(712, 750);
  }
  EXPECT_EQ(armour.GetEquipmentCount("equip_armor"), volleys);
  EXPECT_EQ(sea.Part<NpcClickAttack>(victim).lastCombatTime,
            sea.Part<NpcClickAttack>(shooter).lastCombatTime);
}

TEST(Cannons, RefuseWhatNoClientAsksFor) {
  for (const char* mapId : {"1-2", "2-1"}) {
    SCOPED_TRACE(mapId);
    Fight sea(mapId);
    // Along x the cannons reach 6.9 units but not 7.1; along y the reach is shorter, 4.8 but not
    // 5.
    World &shooter = sea.Join({0, 0}), &near = sea.Join({0, 4.8f}), &far = sea.Join({0, 5});
    NpcShip &npc = sea.SpawnNpc({6.9f, 0}), &farNpc = sea.SpawnNpc({7.1f, 0});
    NpcShip& elsewhere = sea.SpawnNpc({3, 0});
    // Near enough to be hit, so only the other map can be the reason to refuse.
    elsewhere.mapId = "3-1";
    auto& bag = sea.Part<PlayerInventory>(shooter);
    Equip(sea, shooter, heavy, explosive, 1000);
    bag.AddAmmo("speed_stone", 100);
    bag.AddAmmo(repair, 100);
    const struct {
      const char* what;
      const NetComponent& target;
      const char* ammo;
      bool isAccepted;
    } cases[] = {
        {"itself", sea.Part<PlayerHealth>(shooter), explosive, false},
        {"a far player", sea.Part<PlayerHealth>(far), explosive, false},
        {"a far ship", farNpc, explosive, false},
        {"a ship on another map", elsewhere, explosive, false},
        {"a stone", npc, "speed_stone", false},
        {"without repair cannons", npc, repair, false},
        {"what there is none of", npc, flares, false},
        {"what there never was", npc, "ammo_gold", false},
        {"a player", sea.Part<PlayerHealth>(near), explosive, sea.mapId != "1-2"},
        {"a ship", npc, explosive, true},
    };
    const auto count = [&] {
      return bag.GetAmmoCount(explosive) + bag.GetAmmoCount("speed_stone") +
             bag.GetAmmoCount(repair);
    };
    for (const auto& [what, target, ammo, isAccepted] : cases) {
      const int before = count();
      Fire(sea, shooter, target, ammo);
      EXPECT_EQ(before - count(), isAccepted ? 25 : 0) << what;
      // Longer than the 2.5 s of reload, so no case is refused because the one before it fired.
      sea.server.Step(3);
    }
    const int before = count();
    // Two orders in each step for 9 s, yet the reload of 2.5 s lets only those at about 0, 2.5, 5
    // and 7.5 s through: four volleys of 25 rounds.
    sea.StepFor(9, [&] {
      WorldScope scope(shooter);
      for (int i = 0; i < 2; ++i)
        sea.Own<NpcClickAttack>(shooter).CmdAttackNpc(sea.Seen(shooter, npc), explosive);
    });
    EXPECT_EQ(before - count(), 100) << "asked 120 times a second";
    sea.StepFor(3);
    sea.Part<PlayerHealth>(shooter).TakeDamage(20000);
    const int left = count();
    Fire(sea, shooter, npc, explosive);
    EXPECT_EQ(count(), left) << "by a sunk player";
  }
}

TEST(Cannons, SayWhyTheyRefuse) {
  constexpr char notHere[] = "PvP is disabled in maps 1-1 and 1-2.",
                 onlyRepair[] = "You cant shoot with these ammo's, when you have repair cannons!";
  const Cannons forRepair{{"cannon_repair_l1", 2}};
  for (const char* mapId : {"1-2", "2-1"}) {
    SCOPED_TRACE(mapId);
    Fight sea(mapId);
    World &shooter = sea.Join({0, 0}, {.headless = false}), &other = sea.Join({3, 0});
    NpcShip &npc = sea.SpawnNpc({4, 0}), &farNpc = sea.SpawnNpc({7.1f, 0});
    const auto& player = sea.Part<PlayerHealth>(other);
    // On 1-2 a stone or a repair shot aimed at a player also gets the answer about the map, so
    // that rule speaks before those of ammo and health. An empty answer stands for a silent
    // refusal.
    const bool isPeaceful = sea.mapId == "1-2";
    const struct {
      const char* what;
      Cannons cannons;
      const NetComponent& target;
      const char *ammo, *answer;
    } cases[] = {
        {"a repair shot at a ship", forRepair, npc, repair, "You cant repair NPC!"},
        {"a ball for other cannons", forRepair, npc, explosive, onlyRepair},
        {"without cannons", {}, npc, explosive, ""},
        {"at a far ship", heavy, farNpc, explosive, ""},
        {"a stone", heavy, npc, "speed_stone", ""},
        {"what there never was", heavy, npc, "ammo_gold", ""},
        {"at a player", heavy, player, "speed_stone", isPeaceful ? notHere : ""},
        {"a repair shot at a whole player", forRepair, player, repair, isPeaceful ? notHere : ""},
    };
    auto& bag = sea.Part<PlayerInventory>(shooter);
    for (const auto& [what, cannons, target, ammo, answer] : cases) {
      Equip(sea, shooter, cannons, ammo, 100);
      sea.StepFor(1.6);  // no warning comes sooner after another
      TakeNotices(shooter);
      const int before = bag.GetAmmoCount(ammo);
      Fire(sea, shooter, target, ammo);
      sea.Step();
      EXPECT_EQ(TakeNotices(shooter), answer) << what;
      EXPECT_EQ(bag.GetAmmoCount(ammo), before) << what;
    }

    // Who has forgotten his last volley is told how long the cannons still reload.
    Equip(sea, shooter, heavy, explosive, 100);
    Fire(sea, shooter, npc, explosive);
    sea.StepFor(1.3);
    Object& ship = sea.OwnShip(shooter).GetObject();
    // Looks the FireControl up at each call, because it is replaced below and a kept reference
    // would point to the destroyed one.
    const auto reloadLeft = [&] {
      WorldScope scope(shooter);
      return ship.Get<FireControl>()->ReloadLeft();
    };
    {
      WorldScope scope(shooter);
      ship.GetOrAdd<AmmoSelectionUI>().Choose(explosive);
      // The new FireControl knows nothing of the volley 1.3 s ago and takes the cannons for ready.
      // Only the refused order brings it the rest, about 2.5 - 1.3 = 1.2 s.
      shooter.Destroy(ship.Get<FireControl>());
      ship.Add<FireControl>();
    }
    sea.Step();
    EXPECT_EQ(reloadLeft(), 0);
    Fire(sea, shooter, npc, explosive);
    EXPECT_GT(reloadLeft(), 0.9f);
    sea.StepFor(1.2);
    EXPECT_EQ(reloadLeft(), 0);
  }
}

TEST(Cannons, MendOtherPlayers) {
  Fight sea;
  const WorldSetup screen{.headless = false};
  World &healer = sea.Join({0, 0}), &hurt = sea.Join({5.9f, 0}, screen);
  auto& health = sea.Part<PlayerHealth>(hurt);
  Equip(sea, healer, {{"cannon_repair_l1", 2}}, repair, 100);
  Volleys all;
  for (int i = 0; i < 40; ++i) {
    health.hp = 1000;
    Fire(sea, healer, health, repair);
    // The limit of 1000 lies far above the 110 points a repair can give, so none of them is taken
    // for a double hit.
    all.Add(health.hp - 1000, 1000);
    sea.server.Step(5);
  }
  all.Expect(10, 110);
  // Two cannons spend one round each: 40 volleys take 80 of the 100.
  EXPECT_EQ(sea.Part<PlayerInventory>(healer).GetAmmoCount(repair), 20);
  health.hp = +health.maxHp;
  Fire(sea, healer, health, repair);
  EXPECT_EQ(sea.Part<PlayerInventory>(healer).GetAmmoCount(repair), 20) << "nothing to mend";
}

template <class T>
int CountShown(World& client) {
  int count = 0;
  client.ForEach<T>([&](T&) { ++count; });
  return count;
}

TEST(Cannons, EverybodyOnTheMapSeesTheSameVolley) {
  Fight sea;
  const WorldSetup screen{.headless = false};
  World &shooter = sea.Join({0, 0}, screen), &victim = sea.Join({6.5f, 0}, screen),
        &watcher = sea.Join({0, 2}, screen), &stranger = sea.Join({1, 0}, screen);
  sea.Part<MapZoneManager>(stranger).ServerTeleportToMap("2-2", 0, 0);
  auto& health = sea.Part<PlayerHealth>(victim);
  Equip(sea, shooter, heavy, explosive, 10000);
  sea.Part<PlayerInventory>(shooter).AddAmmo(flares, 10000);
  sea.StepFor(1);

  const auto look = [](World& client) {
    return std::array{CountShown<CannonballProjectile>(client), CountShown<FlareProjectile>(client),
                      CountShown<CannonMuzzleFlash>(client)};
  };
  bool wasCrit[2] = {};
  // Explosive balls and flares take turns until each kind has hit double once, as a double
  // explosive volley shows more balls and flashes; 100 volleys are the limit.
  for (int i = 0; i < 100 && !(wasCrit[0] && wasCrit[1]); ++i) {
    const bool areFlares = i % 2;
    health.hp = 15000;
    Fire(sea, shooter, health, areFlares ? flares : explosive);
    // For explosive balls, 2000 lies between the 1750 of the strongest normal volley and the 3324
    // of the weakest double one.
    const bool isCrit = 15000 - health.hp > 2000;
    wasCrit[areFlares] |= isCrit;
    const auto expected = areFlares ? std::array{0, 8, 1}
                          : isCrit  ? std::array{6, 0, 5}
                                    : std::array{4, 0, 3};
    for (World* client : {&shooter, &victim, &watcher}) EXPECT_EQ(look(*client), expected);
    EXPECT_EQ(look(stranger), (std::array{0, 0, 0}));
    if (!areFlares) {
      sea.StepFor(0.85);
      EXPECT_EQ(look(watcher)[0], expected[0]) << "about a second for 6.5 units";
      EXPECT_EQ(CountShown<FloatingDamageText>(watcher), 0);
      sea.StepFor(0.3);
      EXPECT_EQ(look(watcher)[0], 0);
    } else {
      sea.StepFor(1.4);
    }
    for (World* client : {&shooter, &victim, &watcher})
      EXPECT_EQ(CountShown<FloatingDamageText>(*client), 1);
    // Lets the cannons reload and the damage text vanish, so the next volley is counted from zero.
    sea.StepFor(3);
  }
  EXPECT_TRUE(wasCrit[0] && wasCrit[1]);

  // Whoever leaves the map leaves the shots behind, and sees the next ones all the same.
  Fire(sea, shooter, health, explosive);
  sea.Part<MapZoneManager>(watcher).ServerTeleportToMap("2-2", 0, 0);
  sea.StepFor(0.2);
  EXPECT_EQ(look(watcher)[0], 0);
  sea.Part<MapZoneManager>(watcher).ServerTeleportToMap("2-1", sea.Middle().x, sea.Middle().y);
  sea.StepFor(3);
  Fire(sea, shooter, health, explosive);
  // Four balls, or six if this volley hits double.
  EXPECT_GE(look(watcher)[0], 4);
}

}  // namespace
