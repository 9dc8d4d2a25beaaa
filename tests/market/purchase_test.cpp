/*
 * Sends purchase orders from a client to the server and compares the answer, the charge and the
 * goods. The fixture joins one client and keeps references to both sides: the purse and the
 * inventory belong to the server ship, while the commands are issued on the client's own ship.
 * Order carries a command over, lets the sea run and returns what the client was told. Premium
 * time runs from the start, so the expected charges are a tenth below the list price.
 */
#include <gtest/gtest.h>

#include "market/market_ui.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

// A rich player, whose premium time runs, at the market.
class PurchaseTest : public testing::Test {
 protected:
  PurchaseTest() {
    sea.ServerShip(client).SetPlayerInfo("Anne", 7);
    SetMoney(50'000'000, 50'000'000);
    inventory.ServerGrantPremiumSeconds(3 * 86400);
    WorldScope scope(client);
    own.answered.Add(own, [this](const std::string& message, bool) { answer = message; });
  }

  void SetMoney(int gold, int pearls) { purse.gold = gold, purse.pearls = pearls; }

  // The answer, which may be none.
  template <class... Args>
  std::string Order(const Command<Args...>& command, const std::type_identity_t<Args>&... args) {
    answer.clear();
    {
      WorldScope scope(client);
      command(args...);
    }
    // The wait must outlast the 1.5 seconds between two sales, or the following order would go
    // unanswered.
    sea.StepFor(1.6);
    return answer;
  }

  // Members are initialized in the order of their declaration, and these build on one another: the
  // client needs the sea, the ship needs the client, and the rest needs the ship.
  Sea sea;
  World& client = sea.Join();
  Object& ship = sea.ServerShip(client).GetObject();
  PlayerCurrency& purse = *ship.Get<PlayerCurrency>();
  PlayerInventory& inventory = *ship.Get<PlayerInventory>();
  MarketUI& own = *sea.OwnShip(client).Get<MarketUI>();
  std::string answer;
};

TEST_F(PurchaseTest, SellsEveryKindOfWare) {
  inventory.AddCrewEquip("crew_dagger", 230);
  // The rows share one inventory, so their order matters. The fourth sail is refused because three
  // were bought just before. Of 20 daggers 10 are sold, because 230 are there and 240 is the
  // limit. Five boosters are asked for and one is sold, after which the next order finds it owned.
  const struct {
    const MarketUI::BuyCommand& command;
    const char* id;
    int quantity;
    const char* answer;
    int gold, pearls;
  } cases[] = {
      {own.CmdBuyItem, "cannon_30pound", 2, "Bought 2x 30 Pound Cannon to storage for 54,000 gold!",
       54000, 0},
      {own.CmdBuyAmmo, "ammo_explosive", 10, "Bought 10x Explosive for 4 pearls!", 0, 4},
      {own.CmdBuyAmmo, "ammo_explosive", 30, "Bought 30x Explosive for 14 pearls!", 0, 14},
      {own.CmdBuyAmmo, "ammo_hollow", 150, "Bought 150x Hollow for 135 gold!", 135, 0},
      {own.CmdBuyAmmo, "speed_stone", 2, "Bought 2x Speed Stone for 450 pearls!", 0, 450},
      {own.CmdBuySail, "sail_small", 3, "Bought 3x Small Sail for 9,450 gold!", 9450, 0},
      {own.CmdBuySail, "sail_small", 1, "Max 3 sails equipped! Store extras first.", 0, 0},
      {own.CmdBuyPirate, "pirate_pearls", 2, "Bought 2x Pirate 2 for 270 pearls!", 0, 270},
      {own.CmdBuyCrewEquip, "crew_dagger", 20, "Bought 10x Dagger for 450 gold!", 450, 0},
      {own.CmdBuyCrewEquip, "crew_dagger", 1, "Max 240 Dagger! You can't buy more.", 0, 0},
      {own.CmdBuyBooster, "booster_vision", 5, "Bought Vision! +4 Vision Range permanent.", 0,
       31500},
      {own.CmdBuyBooster, "booster_vision", 1, "You already own it! Gunner is permanent.", 0, 0},
      {own.CmdBuyRocket, "rocket_elmo", 1, "Bought 1x Elmo's Fire for 315 pearls!", 0, 315},
      {own.CmdBuyEquipment, "equip_tropical_ticket", 1,
       "Bought 1x Tropical Raid Map for 360 pearls!", 0, 360},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.answer);
    // The purse is filled again so that the charge of a row is simply what is missing from it.
    SetMoney(50'000'000, 50'000'000);
    EXPECT_EQ(Order(c.command, c.id, c.quantity), c.answer);
    EXPECT_EQ(50'000'000 - purse.gold, c.gold);
    EXPECT_EQ(50'000'000 - purse.pearls, c.pearls);
  }
  // Just the cannons land in the storage list. The sails were put on the ship, and the other wares
  // are counted on their own.
  EXPECT_EQ(inventory.storageItems.Items(),
            (std::vector<InventoryItemData>{{"cannon_30pound", 2}}));
  EXPECT_EQ(inventory.GetAmmoCount("speed_stone"), 2);
  EXPECT_EQ(inventory.GetEquippedSailCount(), 3);
  EXPECT_EQ(inventory.storagePiratesLevel2, 2);
  EXPECT_EQ(inventory.GetCrewEquipCount("crew_dagger"), 240);
  EXPECT_EQ(inventory.GetRocketCount("rocket_elmo"), 1);
  EXPECT_EQ(inventory.GetEquipmentCount("equip_tropical_ticket"), 1);
  EXPECT_EQ(ship.Get<NetIdentity>()->visionRange, 15);
}

TEST_F(PurchaseTest, RefusesWithoutACharge) {
  // The limit is that of a 32-bit int, taken after the discount. A cannon costs 27,000, so 79,536
  // of them cost 2,147,472,000, which fits below 2,147,483,647 and is merely unaffordable. One
  // more makes 2,147,499,000. An empty answer means that the order was dropped without a word.
  const struct {
    const MarketUI::BuyCommand& command;
    const char* id;
    int quantity;
    const char* answer;
  } cases[] = {
      {own.CmdBuyItem, "cannon_30pound", 79536, "Not enough gold/pearls!"},
      {own.CmdBuyItem, "cannon_30pound", 79537, "Purchase amount is too large!"},
      {own.CmdBuyItem, "cannon_30pound", -1, ""},
      {own.CmdBuyItem, "cannon_30pound", 0, ""},
      {own.CmdBuyItem, "cannon_30pound", 100001, ""},
      {own.CmdBuyItem, "", 1, ""},
      {own.CmdBuyItem, "ammo_hollow", 1, "Item does not exist!"},
      {own.CmdBuySail, "sail_small", 4, ""},
      {own.CmdBuyBooster, "booster_none", 1, ""},
  };
  for (auto& c : cases) EXPECT_EQ(Order(c.command, c.id, c.quantity), c.answer) << c.quantity;
  EXPECT_EQ(Order(own.CmdBuyElite, 2), "Not enough Elite Points! Required: 80,000 ELP.");
  EXPECT_EQ(Order(own.CmdBuyElite, 66), "");
  EXPECT_EQ(Order(own.CmdBuyElite, 99), "You already bought this elite!");
  EXPECT_EQ(purse.gold, 50'000'000);
  EXPECT_EQ(purse.pearls, 50'000'000);
  // One pearl less than the 360 that the map costs with premium time.
  SetMoney(0, 359);
  EXPECT_EQ(Order(own.CmdBuyEquipment, "equip_tropical_ticket", 1), "Not enough pearls!");
  sea.ServerShip(client).SetPlayerInfo("Anne", 0);
  EXPECT_EQ(Order(own.CmdBuyAmmo, "ammo_hollow", 1), "Player not loaded yet.");
}

TEST_F(PurchaseTest, EliteShipsAreSailedAndDesignsWornAtOnce) {
  const auto& elite = *ship.Get<PlayerElite>();
  EXPECT_EQ(Order(own.CmdBuyElite, 1), "Bought and selected Elite 1!");
  EXPECT_EQ(purse.pearls, 50'000'000 - 67500);
  EXPECT_EQ(elite.equippedElite, 1);
  EXPECT_EQ(Order(own.CmdBuyElite, 98), "Bought and equipped design Ghost Ship 2!");
  EXPECT_EQ(elite.wornElite, 98);
  // A design changes the looks alone: the ship that is sailed stays Elite 1.
  EXPECT_EQ(elite.equippedElite, 1);
}

TEST_F(PurchaseTest, SellsAtMostOnceInOneAndAHalfSeconds) {
  // Orders keep coming for nine seconds, and one is served in 1.5 seconds: 9 / 1.5 = 6 sales of
  // 100.
  sea.StepFor(9, [&] {
    WorldScope scope(client);
    own.CmdBuyAmmo("ammo_hollow", 100);
  });
  EXPECT_EQ(inventory.GetAmmoCount("ammo_hollow"), 600);
}

TEST_F(PurchaseTest, IslandsAndPremiumTimeLowerPrices) {
  const auto& market = *ship.Get<MarketUI>();
  // Premium time takes 10% off and an island another 3% of the rest: 7500 * 0.9 * 0.91 = 6142.5.
  // Halves go to the even neighbour, here down to 6142.
  EXPECT_EQ(market.ApplyAllDiscountsLong(7500, 3), 6142);
  // Five islands count like three: 22500 * 0.9 * 0.91 = 18427.5, which goes up to the even 18428.
  EXPECT_EQ(market.ApplyAllDiscountsLong(3 * 7500, 5), 18428);
  EXPECT_EQ(market.ApplyAllDiscountsLong(0, 3), 0);
  inventory.premiumUntilUnix = 0;
  // Without premium time the island discount stands alone: 150 * 0.97 = 145.5 becomes 146.
  EXPECT_EQ(market.ApplyAllDiscountsLong(150, 1), 146);
  EXPECT_EQ(market.ApplyAllDiscountsLong(250, 3), 228);
  EXPECT_EQ(MarketUI::FormatPurchaseCostPlain(1500, 5), "1,500 gold + 5 pearls");
  EXPECT_EQ(MarketUI::FormatPurchaseCostPlain(0, 0), "free");
}

}  // namespace
