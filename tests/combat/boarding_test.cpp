/*
 * Lets one logged-in player board another on the game server and checks crews, gold and the stored
 * rows afterwards. Man and Cripple prepare the two ships on the server, then Board gives the order
 * in the attacker's own world and lets time pass for the answer. The crews' losses are read right
 * after Board, while the gold may follow later, so the test waits for it.
 */
#include "combat/pirate_capture_system.h"
#include "combat/player_health.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "server/login_test.h"

// Anne lies alongside Bob, whose sails are down.
class BoardingTest : public GameServerTest {
 protected:
  static constexpr int start = 50'000'000, loot = 5'000'000;

  template <class T>
  T& Part(const std::string& name) {
    return *ServerShip(name)->Get<T>();
  }
  TestPlayer& Join(const std::string& name, float x) {
    TestPlayer& player = LogIn(name);
    ServerShip(name)->ForceTeleportSnap({x, 0.25f}, 0);
    return player;
  }
  void Cripple(const std::string& name, int hp = 3900) {
    auto& health = Part<PlayerHealth>(name);
    // Sets one point too many and has TakeDamage remove it, so the ship arrives at hp by way of a
    // real hit.
    health.hp = hp + 1;
    health.TakeDamage(1);
  }
  void Man(const std::string& name, int pirates, int strong = 0) {
    Part<PlayerInventory>(name).equippedPirates = pirates;
    Part<PlayerInventory>(name).equippedPiratesLevel2 = strong;
  }
  int Crew(const std::string& name) { return Part<PlayerInventory>(name).EquippedPirateCount(); }
  int Gold(const std::string& name) { return Part<PlayerCurrency>(name).gold; }

  void Board(TestPlayer& player) {
    StepFor(2);
    {
      WorldScope own(player.world);
      player.Ship()->Get<PirateCaptureSystem>()->CmdAttemptCapture();
    }
    StepFor(0.1);
  }
  // What the database holds of both, in one look.
  int64_t StoredGold() {
    return *DatabaseConnection(connectionString)
                .SelectValue<int64_t>("SELECT SUM(gold) FROM player_data");
  }
};

TEST_F(BoardingTest, TheStrongerCrewTakesATenthOfTheGoldAtOnce) {
  TestPlayer &anne = Join("anne", 0), &bob = Join("bob", 1.4f);
  Man("anne", 11), Man("bob", 10);
  // One point above Cripple's default of 3900, and Bob cannot be boarded yet.
  Cripple("bob", 3901);
  Board(anne);
  EXPECT_EQ(Crew("anne"), 11) << "Bob's sails are up";
  Cripple("bob");
  Board(anne);
  EXPECT_EQ(Crew("anne"), 1);
  EXPECT_EQ(Crew("bob"), 0);
  WaitUntil([&] {
    // Checked at each look while waiting: if one captain's row changed before the other's, the sum
    // would differ from 100,000,000.
    EXPECT_EQ(StoredGold(), 2 * start) << "nobody sees half of it";
    return Gold("anne") == start + loot;
  });
  EXPECT_EQ(Gold("bob"), start - loot);
  EXPECT_EQ(Stored<int>("gold", "anne"), start + loot) << "the server may die now";
  EXPECT_EQ(Stored<int>("gold", "bob"), start - loot);
  WaitUntil([&] { return Stored<int>("boarding_count", "anne") == 1; });

  // Bob is protected for an hour, also after his next login.
  Board(anne);
  EXPECT_EQ(Crew("anne"), 1);
  bob.Send(LogoutRequestMessage{});
  // The old ship must be gone before Bob joins again, so that what follows meets the ship of his
  // new login.
  WaitUntil([&] { return !ServerShip("bob"); });
  Join("bob", 1.4f);
  Cripple("bob");
  Board(anne);
  StepFor(1);
  EXPECT_EQ(Gold("bob"), start - loot);
}

TEST_F(BoardingTest, StrengthDecidesAndCostsPirates) {
  TestPlayer& anne = Join("anne", 0);
  Join("bob", 1.4f);
  // Losses are not counted head for head: in the last case five attackers meet three defenders and
  // three remain, so only two fell.
  const struct {
    const char* what;
    int attackers, strongAttackers, defenders, strongDefenders;
    const char *attackersItem, *defendersItem;
    int attackersLeft, defendersLeft;
  } cases[] = {
      {"as strong", 10, 0, 10, 0, "", "", 0, 0},
      {"weaker", 0, 3, 0, 5, "", "", 0, 2},
      {"weaker by their equipment", 11, 0, 10, 0, "", "crew_dagger", 0, 0},
      {"stronger by their equipment", 10, 0, 10, 0, "crew_dagger", "", 0, 0},
      {"level 2 falls first", 3, 2, 3, 0, "", "", 3, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Cripple("bob");
    // A capture in an earlier case would still protect Bob, so its time is moved far into the
    // past.
    Part<PirateCaptureSystem>("bob").lastCapturedTime = -9999;
    Man("anne", c.attackers, c.strongAttackers);
    Man("bob", c.defenders, c.strongDefenders);
    if (*c.attackersItem) Part<PlayerInventory>("anne").AddCrewEquip(c.attackersItem, 1);
    if (*c.defendersItem) Part<PlayerInventory>("bob").AddCrewEquip(c.defendersItem, 1);
    Board(anne);
    EXPECT_EQ(Crew("anne"), c.attackersLeft);
    EXPECT_EQ(Crew("bob"), c.defendersLeft);
    // The boarding uses up the dagger of either side, so none strengthens a later case.
    for (const char* name : {"anne", "bob"})
      EXPECT_EQ(Part<PlayerInventory>(name).crewEquipment.Items().size(), 0u);
  }
}
