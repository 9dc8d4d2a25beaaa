/*
 * Checks that logging in again neither shortens a pause nor ends an effect that is running. Anne
 * fires all her weapons around a series of logins, and her supplies show how many shots got
 * through. Bob is hit, slowed and given a boost, and must still have all of it after he comes
 * back. Every second login follows one that was broken off while loading, so the state also has to
 * survive a half-finished login.
 */
#include "combat/elmo_slow_debuff.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/rocket_attack_system.h"
#include "combat/speed_boost_ability.h"
#include "market/market_ui.h"
#include "npc/animal_entity.h"
#include "player/player_inventory.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {

constexpr char ball[] = "ammo_explosive", stone[] = "speed_stone", harpoon[] = "harpoon_steel";
constexpr auto rocket = RocketAttackSystem::ROCKET_ID;
constexpr auto elmo = RocketAttackSystem::ELMO_ID;

// Anne has plenty of everything, and Bob and an animal next to her.
class RunningTimesTest : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
    // A skip in the base class only leaves that function, so this one has to return by itself
    // before it uses the server.
    if (IsSkipped()) return;
    anne = &LogIn("anne");
    LogIn("bob");
    const Vec2 middle = MapZoneManager::GetMapBounds("2-1")->WorldBounds().center.XY();
    for (const char* name : {"anne", "bob"})
      ServerShip(name)->Get<MapZoneManager>()->ServerTeleportToMap("2-1", middle.x, middle.y);
    auto& bag = Bag();
    // With a single cannon a volley costs one ball.
    bag.AddToActive("cannon_30pound", 1);
    for (const char* ammo : {ball, stone}) bag.AddAmmo(ammo, 1000);
    for (const char* fire : {rocket, elmo}) bag.AddRocket(fire, 1000);
    bag.AddHarpoon(harpoon, 1000);
    Object& object =
        server->Instantiate(*server->Template("Orcas"), ServerShip("anne")->GetObject().Position());
    animal = object.Get<AnimalEntity>();
    animal->mapId = "2-1";
    // Enough to outlive all the harpoons, since a dead animal would take no more.
    animal->hp = animal->maxHp = 1'000'000;
    NetServer::Current().Spawn(object);
    StepFor(1.5);
  }
  // Looked up anew at each call, because a login can replace the ship and its components.
  PlayerInventory& Bag() { return *ServerShip("anne")->Get<PlayerInventory>(); }

  void FireAll() {
    // Keeps Bob afloat, so that no shot is refused because he is sunk.
    ServerShip("bob")->Get<PlayerHealth>()->hp = 15000;
    const auto& ship = *anne->Ship();
    const auto& bob = *anne->Ship("bob");
    // The commands must be sent from Anne's world, where her client's copies of Bob and the animal
    // are found.
    WorldScope scope(anne->world);
    ship.Get<NpcClickAttack>()->CmdAttackPlayer(*bob.Identity(), ball);
    ship.Get<RocketAttackSystem>()->CmdFireRocketAtPlayer(*bob.Identity());
    ship.Get<RocketAttackSystem>()->CmdFireElmoAtPlayer(*bob.Identity());
    ship.Get<HarpoonAttackSystem>()->CmdAttackAnimal(FindSpawned(animal->NetId()), harpoon);
    ship.Get<SpeedBoostAbility>()->TryActivateBoost();
  }
  TestPlayer& LogInAgain(const std::string& name, bool isBrokenOffFirst) {
    if (isBrokenOffFirst) {
      TestPlayer& player = Connect();
      SendLogin(player, name);
      // At this stage the login is under way but not complete, and the connection is cut right
      // there.
      WaitUntil([&] { return player.IsAt("Loading quests..."); });
      WorldScope scope(player.world);
      NetClient::Current().Disconnect();
    }
    return LogIn(name);
  }

  TestPlayer* anne = nullptr;
  AnimalEntity* animal = nullptr;
};

TEST_F(RunningTimesTest, NoLoginReloadsAWeapon) {
  const struct {
    const char* what;
    std::function<int()> count;
    double pause;
    // Filled in from count when the table is built, so it holds the stock before the first shot.
    // It has to stay below count, as members are initialised in order.
    int before = count();
  } supplies[] = {
      {"balls", [&] { return Bag().GetAmmoCount(ball) / Bag().GetActiveCount(); },
       Bag().GetEffectiveReload(ServerShip("anne")->Get<MarketUI>())},
      {"stones", [&] { return Bag().GetAmmoCount(stone); }, 8},
      {"rockets", [&] { return Bag().GetRocketCount(rocket); }, 8},
      {"fires", [&] { return Bag().GetRocketCount(elmo); }, 8},
      {"harpoons", [&] { return Bag().GetHarpoonCount(harpoon); }, 5},
  };
  const double start = time;
  for (int login = 0; login < 6; ++login) {
    FireAll();
    StepFor(0.1);
    // The former player object is out of date after this, so the pointer is renewed. The logins
    // with an odd number are broken off first.
    anne = &LogInAgain("anne", login % 2);
  }
  FireAll();
  StepFor(0.1);
  for (const auto& [what, count, pause, before] : supplies) {
    EXPECT_GE(before - count(), 1) << what;
    // One shot is free at the start and one more for each full pause. After 20 seconds a pause of
    // 8 allows 1 + 2.5, so at most three shots.
    EXPECT_LE(before - count(), 1 + (time - start) / pause) << what;
  }
}

TEST_F(RunningTimesTest, NoLoginHelpsOutOfAFight) {
  // Both helpers ask for Bob's ship each time, since he gets a new one with each login.
  const auto speed = [&] { return ServerShip("bob")->speedMultiplier.Get(); };
  const auto health = [&]() -> PlayerHealth& { return *ServerShip("bob")->Get<PlayerHealth>(); };
  const float usual = speed();
  health().TakeDamageFromPlayer(100, *ServerShip("anne")->Owner());
  ServerShip("bob")->GetObject().GetOrAdd<ElmoSlowDebuff>().ApplySlow(60);
  const double hit = server->time, end = hit + 60;
  // The end times are set by hand to the same moment, so that both effects can be followed to one
  // known end.
  health().elmoEndServerTime = end;
  ServerShip("bob")->Get<SpeedBoostAbility>()->boostEndTime = end;
  for (bool isBrokenOffFirst : {false, true}) {
    LogInAgain("bob", isBrokenOffFirst);
    // Only the slowing shows yet: the boost end is far off, and the stone works just in the last
    // 4.5 seconds before it.
    EXPECT_FLOAT_EQ(speed(), usual * 0.7f);
    EXPECT_EQ(health().lastDamagedTime, hit) << "he may not jump to a peaceful map yet";
  }
  // Steps to four seconds before the end, however long the logins took. Slowing and boost then
  // multiply to 0.98 of the usual speed.
  StepFor(end - 4 - server->time);
  EXPECT_FLOAT_EQ(speed(), usual * 0.7f * 1.4f) << "the stone works for 4.5 seconds";
  // Ends 0.1 seconds after both effects have run out.
  StepFor(4.1);
  EXPECT_FLOAT_EQ(speed(), usual);
}

}  // namespace
