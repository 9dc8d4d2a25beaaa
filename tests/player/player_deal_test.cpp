/*
 * Settles deals for a player who is online and compares the ship's state with the stored row after
 * each step. The player first gains some of everything, then pays it back, and at last tries two
 * deals that must be refused.
 */
#include "persistence/player_save.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "player/player_session.h"
#include "quests/quest_manager.h"

using PlayerDeal = StoredPlayerTest;

// The ship and the database come to the same state, each by itself.
TEST_F(PlayerDeal, EverythingReachesShipAndDatabase) {
  PlayerSession session;
  constexpr int id = PlayerSession::playerId;
  const auto settle = [&](const Goods& pays, const Goods& gets) {
    std::optional<bool> isDone;
    // The deal's body copies the goods, so it does not depend on references into this call. The
    // result's callback writes to a local variable, which the loop below keeps alive until the
    // answer is there.
    session.db.Settle(
        "Test", {{id, pays}}, [=](Deal& deal) { deal.Give(id, gets); },
        [&](const DealResult<>& result) { isDone = bool(result); });
    while (!isDone) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      session.sea.Step();
    }
    return *isDone;
  };
  // Builds a payload from the ship's parts and compares it with the row.
  const auto expectStoredAsOnShip = [&] {
    PlayerSavePayload ship;
    session.Part<PlayerCurrency>().AddTo(ship);
    session.Part<PlayerInventory>().AddTo(ship);
    session.Part<PlayerElite>().AddTo(ship);
    session.Part<QuestManager>().AddTo(ship);
    DatabaseConnection db(connectionString);
    const PlayerState row = ReadPlayer(db, id);
    // None of the parts asked above is meant to supply these fields, so they are taken from the
    // row and do not count in the comparison.
    ship.hp = row.hp, ship.mapId = row.mapId, ship.posX = row.posX, ship.posY = row.posY;
    ship.selectedAmmo = row.selectedAmmo,
    ship.earlyPirateBadgeVisible = row.earlyPirateBadgeVisible;
    ship.bpMedalVisible = row.bpMedalVisible;
    // Ship and database each work out the end of premium time by themselves, so they may differ by
    // a second. After this check the value is aligned for the exact comparison.
    EXPECT_NEAR(double(ship.premiumUntilUnix), double(row.premiumUntilUnix), 1);
    ship.premiumUntilUnix = row.premiumUntilUnix;
    // The cast leaves only the part that both types share.
    EXPECT_EQ(static_cast<const PlayerState&>(ship), row);
  };

  // Mostly different amounts, so that goods landing in the wrong list would show.
  Goods all{.gold = 100,
            .pearls = 200,
            .exp = 300,
            .items = {{&PlayerState::storageItems, "cannon_30pound", 1},
                      {&PlayerState::ammoItems, "ammo_flares", 2},
                      {&PlayerState::storageSails, "sail_basic", 3},
                      {&PlayerState::crewEquipment, "crew_dagger", 4},
                      {&PlayerState::harpoonItems, "harpoon_steel", 5},
                      {&PlayerState::rocketItems, "rocket_elmo", 6},
                      {&PlayerState::equipmentItems, "equip_armor", 7},
                      {&PlayerState::boosters, "booster_vision", 1}},
            .pirates = 8,
            .piratesLevel2 = 9,
            .premiumSeconds = 86400,
            .elites = {1}};
  const auto& purse = session.Part<PlayerCurrency>();
  const double before = purse.lastLegitimateRewardTime;
  Goods gets = all;
  // Quests and level are only gained, not part of what is paid back later.
  gets.quests = {{"quest_1_1", 3, 5, 0, 3}};
  gets.playerLevel = 2;
  EXPECT_TRUE(settle({}, gets));
  EXPECT_GT(purse.lastLegitimateRewardTime, before);
  EXPECT_GT(purse.lastLegitimateExpTime, 0);
  EXPECT_EQ(purse.gold, 50'000'100);
  EXPECT_EQ(session.Part<PlayerInventory>().GetAmmoCount("ammo_flares"), 2);
  EXPECT_EQ(session.Part<PlayerInventory>().Identity()->visionRange, 15);
  EXPECT_EQ(session.Part<QuestManager>().GetQuestState(0), 3);
  expectStoredAsOnShip();

  // Paying the same goods brings exp from 300 back to 0 and takes all 8 + 9 pirates and elite 1
  // away.
  EXPECT_TRUE(settle(all, {}));
  EXPECT_EQ(purse.exp, 0);
  EXPECT_EQ(session.Part<PlayerInventory>().TotalPirates(), 0);
  EXPECT_FALSE(session.Part<PlayerElite>().OwnsElite(1));
  expectStoredAsOnShip();
  // The two flares gained were both paid back, so not even one is left to pay with.
  EXPECT_FALSE(settle({.items = {{&PlayerState::ammoItems, "ammo_flares", 1}}}, {}));
  // A negative gain would be a hidden payment, and it is refused.
  EXPECT_FALSE(settle({}, {.gold = -1}));
  expectStoredAsOnShip();
}
