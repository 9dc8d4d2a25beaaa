/*
 * Checks the list of elite ships and what a player's own elite record allows. The list tests read
 * EliteDef in a bare world; the player tests change PlayerElite on the server's ship, either
 * directly or with orders sent from the player's client. Results are read back from the server,
 * since that is where points, ownership and equipment are decided, and once from another client to
 * see the new look arrive.
 */
#include "player/player_elite.h"
#include "persistence/player_save.h"

#include "combat/player_health.h"
#include "engine/draw/sprite_renderer.h"
#include "player/inventory_ui.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

TEST(EliteDef, TheTemplateHasTheGamesOwnShips) {
  Sea sea;
  sea.Join();
  const std::vector<EliteDef> fromTemplate = EliteDef::GetAll();
  World world;
  WorldScope scope(world);
  EXPECT_EQ(fromTemplate.size(), 15);
  EXPECT_EQ(fromTemplate, EliteDef::GetAll());
}

TEST(EliteDef, TheListOfATemplateIsPutRight) {
  World world;
  WorldScope scope(world);
  // One row has wrong numbers, the other a wrong name, and three ships are absent. Known fields
  // are put back by level (3 costs 145000 again, not 5), and 98, 55 and 66 are appended behind the
  // rows given.
  EliteDef::SetRegistry({{.eliteLevel = 3, .elitePointsCost = 5, .totalHp = 1},
                         {.eliteLevel = 97, .displayName = "Ghost", .totalHp = 5000}});
  std::vector<int> levels;
  for (const auto& def : EliteDef::GetAll()) levels.push_back(def.eliteLevel);
  EXPECT_EQ(levels, (std::vector{3, 97, 98, 55, 66}));
  EXPECT_EQ(EliteDef::Get(3)->totalHp, 77000);
  EXPECT_EQ(EliteDef::Get(3)->elitePointsCost, 145000);
  EXPECT_EQ(EliteDef::Get(97)->displayName, "Ghost Ship");
  EXPECT_TRUE(EliteDef::Get(97)->IsDesignOnly());
}

struct PlayerEliteTest : testing::Test {
  // Takes a pointer to an InventoryUI command and calls it on the player's own copy of the ship.
  // The scope must be the client's world, so that the order starts there and travels to the
  // server.
  template <class Order>
  void Command(const Order& order, int level) {
    WorldScope scope(player);
    (sea.OwnShip(player).Get<InventoryUI>()->*order)(level);
  }

  Sea sea;
  // The second client draws, because a test reads the sprite it shows. These references depend on
  // the members above them, so the order of declaration matters.
  World &player = sea.Join(), &other = sea.Join({.headless = false});
  ShipRouteMove& ship = sea.ServerShip(player);
  PlayerElite& elite = *ship.Get<PlayerElite>();
};

TEST_F(PlayerEliteTest, OnlyShipsThatAreStillEarnedAreLoaded) {
  const std::vector<int> all{3, 99, 200, 55, 97};
  struct Case {
    std::vector<int> owned;
    int points, equipped, worn;
    std::vector<int> ownedThen;
    int equippedThen, wornThen;
  };
  // With 90000 points, ship 3 (145000) is lost and ship 2 (80000) is added, while 55 and 97 stay
  // without regard to points. A lost or design-only ship cannot stay equipped and gives way to 99.
  // A worn look that is not owned follows the equipped ship, as in the fourth row, where 2 becomes
  // 1.
  const Case cases[] = {{all, 90000, 3, 0, {55, 97, 2}, 99, 99},
                        {all, 90000, 97, 0, {55, 97, 2}, 99, 97},
                        {all, 145000, 3, 55, {3, 55, 97, 2}, 3, 55},
                        {{2, 2, 1}, -5, 1, 2, {1}, 1, 1},
                        {{}, 0, 0, 0, {}, 99, 99}};
  for (const auto& test : cases) {
    PlayerState stored;
    stored.ownedElites = test.owned;
    stored.elitePoints = test.points;
    stored.equippedElite = test.equipped;
    stored.wornElite = test.worn;
    elite.Apply(stored);
    EXPECT_EQ(elite.ownedElites.Items(), test.ownedThen);
    EXPECT_EQ(elite.equippedElite, test.equippedThen);
    EXPECT_EQ(elite.wornElite, test.wornThen);
  }
}

TEST_F(PlayerEliteTest, PointsUnlockShips) {
  elite.AddElitePoints(79999);
  EXPECT_FALSE(elite.OwnsElite(2));
  elite.AddElitePoints(1);
  EXPECT_TRUE(elite.OwnsElite(2));
  // Taking more than there is stops at 0, and a ship once unlocked is kept. Adding the maximum
  // twice must likewise stop at INT32_MAX instead of overflowing.
  elite.RemoveElitePoints(INT32_MAX);
  EXPECT_EQ(elite.elitePoints, 0);
  EXPECT_TRUE(elite.OwnsElite(2));
  elite.AddElitePoints(INT32_MAX);
  elite.AddElitePoints(INT32_MAX);
  EXPECT_EQ(elite.elitePoints, INT32_MAX);
}

TEST_F(PlayerEliteTest, AShipGivesStatsADesignOnlyItsLook) {
  elite.UnlockElite(5);
  elite.UnlockElite(EliteDef::RatPackLevel);
  elite.UnlockElite(EliteDef::DesignAdminLevel);
  struct Case {
    int level, hp, cannons;
    float damage, speed;
  };
  for (auto [level, hp, cannons, damage, speed] :
       {Case{5, 79000, 75, 5, 1}, {55, 30000, 35, 1, 17 / 18.f}, {0, 15000, 25, 0, 0.875f}}) {
    elite.SetEquippedElite(level);
    elite.SetEquippedElite(4);  // not owned
    // A design-only ship changes the look alone, so the level and the stats below still belong to
    // the ship equipped before it.
    elite.SetEquippedElite(EliteDef::DesignAdminLevel);
    ship.Get<PlayerHealth>()->Heal(INT32_MAX);
    EXPECT_EQ(elite.equippedElite, level);
    EXPECT_EQ(elite.wornElite, EliteDef::DesignAdminLevel);
    EXPECT_EQ(ship.Get<PlayerHealth>()->maxHp, hp);
    EXPECT_EQ(elite.GetCannonCapacity(), cannons);
    EXPECT_EQ(elite.GetAttackDamageBonus(), damage);
    EXPECT_EQ(ship.speedMultiplier, speed);
  }
}

TEST_F(PlayerEliteTest, ASailingShipStopsForTheChange) {
  elite.UnlockElite(1);
  sea.Click(player, {8, 0});
  sea.StepFor(1);
  ASSERT_TRUE(ship.IsMovingForVisual());
  // The order comes while the ship is under way. It is still open after 0.2 seconds and done after
  // 1.4, when the ship lies still.
  Command(&InventoryUI::CmdSelectEliteDesign, 1);
  sea.StepFor(0.2);
  EXPECT_NE(elite.equippedElite, 1);
  sea.StepFor(1.2);
  EXPECT_FALSE(ship.IsMovingForVisual());
  EXPECT_EQ(elite.equippedElite, 1);
  sea.StepFor(0.2);
  const auto& seen = sea.ShipSeenBy(other, player)->GetObject();
  EXPECT_EQ(seen.GetBelow<SpriteRenderer>()->GetSprite()->path, "EliteSpriteSets/elite_1");
}

TEST_F(PlayerEliteTest, OrdersNeedAPause) {
  elite.UnlockElite(1);
  elite.UnlockElite(EliteDef::GhostShipLevel);
  // Ship 11 is not owned, so this order is refused, yet it starts the pause. The order for ship 1
  // a second later has no effect, while the one for the look gets through.
  Command(&InventoryUI::CmdEquipElite, 11);
  sea.StepFor(1);
  Command(&InventoryUI::CmdEquipElite, 1);
  Command(&InventoryUI::CmdWearElite, EliteDef::GhostShipLevel);
  sea.StepFor(0.7);
  EXPECT_EQ(elite.equippedElite, 99) << "even a refused one takes its time";
  EXPECT_EQ(elite.wornElite, EliteDef::GhostShipLevel);

  sea.StepFor(0.2);
  // The hit takes all health before the change, so the 1 hp at the end shows that a new ship does
  // not bring full health with it.
  ship.Get<PlayerHealth>()->TakeDamage(INT32_MAX);
  Command(&InventoryUI::CmdEquipElite, 1);
  sea.StepFor(0.2);
  EXPECT_EQ(elite.equippedElite, 1);
  EXPECT_EQ(ship.Get<PlayerHealth>()->hp, 1);
}
