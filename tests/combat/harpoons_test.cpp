/*
 * Runs a server and a joined client in one process and checks harpoon hunting from both ends.
 * Orders leave through the client's HarpoonAttackSystem, and their outcome is read from the
 * server's animal and the player's inventory. The first test sends single throws, the second
 * follows clicks and the hunt they start, and the third asks for a harpoon to be stored as the
 * choice. Pauses are outlasted by stepping simulated time, so the waits between the lines are part
 * of what is tested.
 */
#include "client/hud/ammo_selection_ui.h"
#include "client/hud/notices.h"
#include "combat/fight.h"
#include "combat/fire_control.h"
#include "combat/harpoon_attack_system.h"
#include "npc/animal_entity.h"
#include "player/player_inventory.h"

namespace {

struct HarpoonsTest : testing::Test {
  // The place is an offset from the middle of the map. Map and hit points are set before the
  // object is spawned, and the 0.2 seconds give the client time to receive its copy, which Throw
  // looks up.
  AnimalEntity& Spawn(Vec2 place, int hp = 500) {
    Object& object =
        sea.server.Instantiate(*sea.server.Template("Orcas"), Vec3(sea.Middle() + place));
    auto& animal = *object.Get<AnimalEntity>();
    animal.mapId = sea.mapId;
    animal.hp = animal.maxHp = hp;
    NetServer::Current().Spawn(object);
    sea.StepFor(0.2);
    return animal;
  }
  int CountSteel() { return bag.GetHarpoonCount("harpoon_steel"); }
  // How many harpoons it has cost.
  int Throw(const NetComponent& target, const char* harpoon = "harpoon_steel") {
    const int before = CountSteel();
    sea.Order(client, [&] { own.CmdAttackAnimal(sea.Seen(client, target), harpoon); });
    return before - CountSteel();
  }

  // Members are initialised in the order of declaration: the client joins this sea, and the two
  // references below it are looked up through both.
  Fight sea;
  World& client = sea.Join({0, 0}, {.headless = false});
  PlayerInventory& bag = sea.Part<PlayerInventory>(client);
  HarpoonAttackSystem& own = sea.Own<HarpoonAttackSystem>(client);
};

TEST_F(HarpoonsTest, HurtAnimalsAlone) {
  bag.AddHarpoon("harpoon_steel", 10);
  AnimalEntity& animal = Spawn({0, 1.4f}, 400);
  EXPECT_EQ(Throw(animal), 1);
  EXPECT_EQ(animal.hp, 250);
  sea.StepFor(4.9);
  EXPECT_EQ(Throw(animal), 0) << "too soon";
  sea.StepFor(0.1);
  EXPECT_EQ(Throw(animal), 1);
  EXPECT_EQ(animal.hp, 100);
  // The pause is over from here on, so none of the refusals below can be put down to it.
  sea.StepFor(5);
  const auto& far = Spawn({0, 1.5f});
  EXPECT_EQ(Throw(far), 0);
  EXPECT_EQ(Throw(animal, "harpoon_iron"), 0) << "owns none";
  EXPECT_EQ(Throw(animal, "cannon_50pound"), 0);
  EXPECT_EQ(Throw(sea.SpawnNpc({1, 0})), 0);
  EXPECT_EQ(Throw(sea.ServerShip(sea.Join({0, 0}))), 0);
  // It lies well within reach, so the map is the one thing that rules it out.
  auto& foreign = Spawn({1, 0});
  foreign.mapId = "1-1";
  EXPECT_EQ(Throw(foreign), 0);
  // The refused throws started no pause, or this one would fail too. It takes the last 100 hit
  // points, as a harpoon does 150.
  EXPECT_EQ(Throw(animal), 1);
  EXPECT_TRUE(animal.isDead);
  sea.StepFor(5);
  EXPECT_EQ(Throw(animal), 0);
}

TEST_F(HarpoonsTest, ADoubleClickHuntsUntilTheAnimalIsDead) {
  AnimalEntity &animal = Spawn({1, 0}, 300), &other = Spawn({-1, 0});
  const NpcShip& pirate = sea.SpawnNpc({1, 1});
  bag.AddToActive("cannon_50pound", 25);
  bag.AddAmmo("ammo_explosive", 100);
  sea.StepFor(1);
  // This scope holds to the end of the test, so work for the server in between opens a scope of
  // its own.
  WorldScope scope(client);
  NetIdentity& ship = sea.Seen(client, pirate);
  own.GetObject().GetOrAdd<AmmoSelectionUI>();
  auto& seen = *sea.Seen(client, animal).Get<AnimalEntity>();
  const auto click = [&] { EXPECT_TRUE(own.TrySelectAnimalFromClick(seen)); };
  click(), click(), click();
  EXPECT_EQ(own.SelectedAnimal(), &seen);
  EXPECT_FALSE(own.IsAutoAttacking()) << "without a harpoon";
  {
    WorldScope server(sea.server);
    bag.AddHarpoon("harpoon_steel", 10);
    sea.StepFor(1);
  }
  // The animal is still selected, so two more clicks are enough now that there are harpoons.
  click(), click();
  EXPECT_TRUE(own.IsAutoAttacking());
  EXPECT_EQ(own.AttackingAnimal(), &seen);
  const auto stepFor = [&](double seconds) {
    WorldScope server(sea.server);
    sea.StepFor(seconds);
  };
  stepFor(0.2);
  EXPECT_EQ(animal.hp, 150);
  // The first harpoon left within the 0.2 seconds just stepped, so slightly less than the full
  // five seconds remains.
  EXPECT_NEAR(own.ReloadRemaining(), 4.85, 0.1);
  // One more pause brings the second harpoon: 300 - 150 - 150 = 0 hit points, and 10 - 2 = 8
  // harpoons left.
  stepFor(5);
  EXPECT_EQ(animal.hp, 0);
  EXPECT_EQ(CountSteel(), 8);
  EXPECT_FALSE(own.IsAutoAttacking());
  EXPECT_EQ(own.AttackingAnimal(), &seen) << "it sinks";
  EXPECT_FALSE(own.TrySelectAnimalFromClick(seen));
  stepFor(2.6);
  EXPECT_EQ(own.AttackingAnimal(), nullptr);
  EXPECT_EQ(own.SelectedAnimal(), nullptr);

  auto& next = *sea.Seen(client, other).Get<AnimalEntity>();
  // Drops the notices gathered so far, so that the check below sees just those of the next clicks.
  TakeNotices(client);
  // The other animal is 1 away: too far for a range of 0.5, near enough for the 2 set below.
  own.harpoonRange = 0.5f;
  for (int i = 0; i < 3; ++i) own.TrySelectAnimalFromClick(next);
  EXPECT_FALSE(own.IsAutoAttacking());
  EXPECT_EQ(TakeNotices(client), "Too far away.");
  own.harpoonRange = 2;
  own.DeselectOnly();
  for (int i = 0; i < 3; ++i) own.TrySelectAnimalFromClick(next);
  EXPECT_TRUE(own.IsAutoAttacking());
  auto& cannons = *own.Get<FireControl>();
  // Stopping the cannons ends the hunt too but keeps the animal selected, which is why Attack can
  // take it up again.
  cannons.Stop();
  EXPECT_EQ(own.AttackingAnimal(), nullptr);
  EXPECT_EQ(own.SelectedAnimal(), &next);
  cannons.Attack();
  EXPECT_TRUE(own.IsAutoAttacking()) << "nothing but the animal is selected";
  // A ship and an animal are not selected together: choosing the ship drops the animal, and the
  // clicks further down drop the ship and silence the cannons.
  cannons.Select(&ship);
  EXPECT_EQ(own.SelectedAnimal(), nullptr);
  cannons.Attack();
  EXPECT_TRUE(cannons.IsFiring());
  EXPECT_FALSE(own.IsAutoAttacking());
  for (int i = 0; i < 3; ++i) own.TrySelectAnimalFromClick(next);
  EXPECT_EQ(cannons.Selected(), nullptr);
  EXPECT_FALSE(cannons.IsFiring());
  EXPECT_TRUE(own.IsAutoAttacking());
}

TEST_F(HarpoonsTest, TheChoiceIsTheServersWord) {
  bag.AddHarpoon("harpoon_steel", 1);
  // A reference to the server's field, so each call of choose reads the value as it is after the
  // order.
  const auto& saved = sea.Part<HarpoonAttackSystem>(client).savedHarpoonId;
  const auto choose = [&](const char* harpoon) {
    sea.Order(client, [&] { own.CmdChangeSelectedHarpoon(harpoon); });
    return saved.Get();
  };
  EXPECT_EQ(choose("harpoon_iron"), "") << "owns none";
  // The refused wish for iron counts for the pause as well, so a valid one right after it has to
  // wait.
  EXPECT_EQ(choose("harpoon_steel"), "") << "too soon";
  sea.StepFor(0.25);
  EXPECT_EQ(choose("harpoon_steel"), "harpoon_steel");
  sea.StepFor(0.25);
  EXPECT_EQ(choose("ammo_flares"), "harpoon_steel");
  sea.StepFor(0.25);
  EXPECT_EQ(choose(""), "");
}

}  // namespace
