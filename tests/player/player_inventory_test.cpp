/*
 * Exercises a player's goods on the server and compares them with the copy on the owner's client.
 * Changes are made through `inventory`, time is stepped so that they travel, and `shown` is read
 * for the result. The tests cover how often supplies are sent, who may see them, how the equipped
 * ship limits cannons, sails and pirates, and when moves are refused. Several of them depend on
 * simulated seconds, so the lengths of the steps are part of what is tested.
 */
#include "player/player_inventory.h"

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/clock.h"
#include "market/market_ui.h"
#include "player/player_elite.h"
#include "world/sea_test.h"

namespace {

// Holds two views of one player's inventory: `inventory` is the server's and may be changed,
// `shown` is the owner's copy and lags behind until the sea is stepped.
struct PlayerInventoryTest : testing::Test {
  PlayerInventory& Of(ShipRouteMove* ship) { return *ship->Get<PlayerInventory>(); }

  Sea sea;
  World &player = sea.Join(), &other = sea.Join();
  PlayerInventory& inventory = Of(&sea.ServerShip(player));
  PlayerInventory& shown = Of(&sea.OwnShip(player));
};

}  // namespace

TEST_F(PlayerInventoryTest, SmallChangesOfSuppliesTravelTogether) {
  const auto count = [&](const char* id) {
    WorldScope scope(player);
    return shown.GetAmmoCount(id);
  };
  sea.StepFor(1);
  inventory.AddAmmo("ammo_hollow", 9);
  inventory.AddAmmo("ammo_flares", 1);
  // A negative amount is ignored: the client sees 9 here and 18 after the next 9, not 4 and 13.
  inventory.AddAmmo("ammo_hollow", -5);
  EXPECT_TRUE(sea.Until([&] { return count("ammo_hollow") == 9; }));
  const double first = sea.time;
  // A small change soon after the last one waits until about 0.6 seconds have passed since then.
  // The 82 added further down are a big change and arrive within 0.1.
  inventory.AddAmmo("ammo_hollow", 9);
  sea.StepFor(0.4);
  EXPECT_EQ(count("ammo_hollow"), 9);
  EXPECT_TRUE(sea.Until([&] { return count("ammo_hollow") == 18; }));
  EXPECT_NEAR(sea.time - first, 0.6, 0.1);
  inventory.AddAmmo("ammo_hollow", 82);
  sea.StepFor(0.1);
  EXPECT_EQ(count("ammo_hollow"), 100);

  int changes = 0, before = 100;
  // Fifty shots in one second take the count from 100 to 50, but the client may see at most three
  // updates. Its count must not drop below 50 at any step, which it would if a list were shown
  // while being rebuilt.
  for (int i = 0; i < 50; ++i) {
    EXPECT_EQ(inventory.ConsumeAmmo("ammo_hollow", 1), 1);
    sea.Step(0.02);
    const int now = count("ammo_hollow");
    EXPECT_GE(now, 50) << "never an emptied list";
    changes += now != before;
    before = now;
  }
  EXPECT_GE(changes, 1);
  EXPECT_LE(changes, 3);
  // Only what is left is handed out: 70 are asked for, 50 given, then 0. The emptied stock is
  // shown at once instead of waiting.
  EXPECT_EQ(inventory.ConsumeAmmo("ammo_hollow", 70), 50);
  EXPECT_EQ(inventory.ConsumeAmmo("ammo_hollow", 1), 0);
  sea.StepFor(0.1);
  EXPECT_EQ(count("ammo_hollow"), 0);
  EXPECT_EQ(count("ammo_flares"), 1);
}

TEST_F(PlayerInventoryTest, OnlyTheOwnerSeesIt) {
  inventory.AddToStorage("cannon_50pound", 12);
  inventory.AddAmmo("ammo_hollow", 100);
  inventory.AddPirates(5, true);
  inventory.ServerGrantPremiumSeconds(60);
  EXPECT_TRUE(inventory.MoveToActive("cannon_50pound", 10));
  sea.StepFor(0.2);
  EXPECT_EQ(shown.activeItems.Items(), (ItemList{{"cannon_50pound", 10}}));
  EXPECT_EQ(shown.storageItems.Items(), (ItemList{{"cannon_50pound", 2}}));
  EXPECT_EQ(shown.StoragePirateCount(), 5);
  EXPECT_TRUE(shown.IsPremium());
  EXPECT_EQ(shown.GetEffectiveReload(shown.Get<MarketUI>()), 2.5f);
  // Without a market to look the cannons up in, the reload time is 3 instead of 2.5.
  EXPECT_EQ(shown.GetEffectiveReload(nullptr), 3);

  const PlayerInventory& foreign = Of(sea.ShipSeenBy(other, player));
  WorldScope scope(other);
  // These counts would be positive if the other client had received them, so a sum of 0 covers
  // both at once.
  EXPECT_EQ(foreign.GetActiveCount() + foreign.GetAmmoCount("ammo_hollow"), 0);
  EXPECT_EQ(foreign.TotalPirates() + foreign.premiumUntilUnix, 0);
}

TEST_F(PlayerInventoryTest, TheEliteShipHasTheRoomForCannons) {
  auto& elites = *inventory.Get<PlayerElite>();
  elites.UnlockElite(1);
  elites.SetEquippedElite(1);
  EXPECT_TRUE(inventory.AddToActive("cannon_50pound", 40));
  EXPECT_TRUE(inventory.AddToActive("cannon_30pound", 35));
  EXPECT_FALSE(inventory.AddToActive("cannon_30pound", 1));
  sea.StepFor(0.2);
  for (const PlayerInventory* side : {&inventory, &shown}) {
    const auto* market = side->Get<MarketUI>();
    EXPECT_EQ(side->GetMaxActiveCannons(), 75);
    EXPECT_FLOAT_EQ(side->GetMaxRange(market), 5.6f);
    EXPECT_FLOAT_EQ(side->GetEffectiveReload(market), 4.6f);
  }
  // The smaller ship holds 25 cannons. Of the 40 fifty-pounders 15 go to storage together with all
  // 35 thirty-pounders, which makes 50, so nothing is lost.
  elites.SetEquippedElite(EliteDef::NewPlayerLevel);
  EXPECT_EQ(inventory.activeItems.Items(), (ItemList{{"cannon_50pound", 25}}));
  EXPECT_EQ(CountAll(inventory.storageItems.Items()), 50);
}

TEST_F(PlayerInventoryTest, WhoHasJustFoughtCannotRearm) {
  inventory.AddToStorage("cannon_50pound", 5);
  inventory.AddSailToStorage("sail_small", 5);
  auto& cannons = inventory.GetObject().GetOrAdd<NpcClickAttack>();
  // Either time alone must lock the equipment, so each is set in its own round. The lock still
  // holds after 4.9 seconds and is gone after 5.02, which the check at the start of the second
  // round relies on.
  for (double* lastFight :
       {&cannons.lastCombatTime, &inventory.Get<PlayerHealth>()->lastDamagedTime}) {
    EXPECT_FALSE(inventory.IsEquipmentLockedByCombat());
    *lastFight = sea.server.time;
    sea.StepFor(4.9);
    EXPECT_FALSE(inventory.MoveToActive("cannon_50pound", 1) || inventory.MoveAllToActive() ||
                 inventory.MoveSailToEquipped("sail_small", 1));
    inventory.MoveAllSailsToEquipped();
    EXPECT_EQ(inventory.GetEquippedSailCount(), 0);
    sea.StepFor(0.12);
  }
  EXPECT_TRUE(inventory.MoveAllToActive());
  inventory.MoveAllSailsToEquipped();
  // Three of the five sails found room and the rest stayed in storage.
  EXPECT_EQ(inventory.storageSails.Items(), (ItemList{{"sail_small", 2}}));
}

TEST_F(PlayerInventoryTest, PiratesOfTheSecondLevelGoFirst) {
  PlayerState stored;
  stored.pirateCount = 200;
  stored.pirateLevel2Count = 30;
  stored.pirateStorage = 50;
  stored.pirateLevel2Storage = 5;
  inventory.Apply(stored);
  // The ship has room for 240 and carries 230, so 10 of the 20 move: first the 5 of level two,
  // then 5 others. A partial move still counts as success. Power is 205 + 2 * 35 = 275.
  EXPECT_TRUE(inventory.MovePiratesToEquipped(20));
  EXPECT_EQ(inventory.equippedPirates, 205);
  EXPECT_EQ(inventory.equippedPiratesLevel2, 35);
  EXPECT_EQ(inventory.EquippedPiratePower(), 275);
  EXPECT_FALSE(inventory.MovePiratesToEquipped(1));
  // The way back also starts with level two: all 35 of them go, then one ordinary pirate.
  EXPECT_TRUE(inventory.MovePiratesToStorage(36));
  EXPECT_EQ(inventory.equippedPirates, 204);
  EXPECT_EQ(inventory.equippedPiratesLevel2, 0);
  inventory.AddPirates(INT32_MAX);
  EXPECT_EQ(inventory.TotalPirates(), INT32_MAX);

  PlayerState old;
  // A save with more pirates than fit keeps 240 on board, and the other 60 go to storage.
  old.pirateCount = 300;
  inventory.Apply(old);
  EXPECT_EQ(inventory.equippedPirates, 240);
  EXPECT_EQ(inventory.storagePirates, 60);
}

TEST_F(PlayerInventoryTest, ASwitchIsOnWhileTheGoodsLast) {
  inventory.SetEquipmentActive("equip_armor", true);
  EXPECT_FALSE(inventory.armorActive);
  inventory.AddEquipment("equip_armor", 2);
  inventory.SetEquipmentActive("equip_armor", true);
  EXPECT_EQ(inventory.GetArmorDamageReduction(), 0.9f);
  // Asking for more than there is takes nothing. The two pieces are still there afterwards, and
  // the switch goes off with the second one.
  EXPECT_FALSE(inventory.ConsumeEquipment("equip_armor", 3));
  EXPECT_TRUE(inventory.ConsumeEquipment("equip_armor", 1));
  EXPECT_TRUE(inventory.armorActive);
  EXPECT_TRUE(inventory.ConsumeEquipment("equip_armor", 1));
  EXPECT_FALSE(inventory.armorActive);
  EXPECT_TRUE(inventory.ConsumeEquipment("equip_armor", 0));
}

TEST_F(PlayerInventoryTest, PremiumTimeIsExtendedOrStartsNow) {
  const int64_t now = UtcSeconds();
  // Time that ran out 500 seconds ago counts for nothing, so 100 seconds start from now. With 50
  // seconds left they are added to the old end, which gives 150. The tolerance of 2 allows for the
  // clock running on during the test.
  for (auto [end, expected] : {std::pair(now - 500, now + 100), std::pair(now + 50, now + 150)}) {
    inventory.premiumUntilUnix = end;
    inventory.ServerGrantPremiumSeconds(100);
    EXPECT_NEAR(double(inventory.premiumUntilUnix), double(expected), 2);
  }
  // An end that is exactly now already counts as over.
  inventory.premiumUntilUnix = now;
  EXPECT_FALSE(inventory.IsPremium());
}
