/*
 * Plays short sessions against a real database and checks what a player finds at the next login.
 * Closing a PlayerSession stores the player and opening another loads them again, so the inner
 * braces mark the restart. The tests cover changed progress, a visit that changes nothing, a sunk
 * ship, and the reports that large gains leave behind.
 */
#include "combat/player_health.h"
#include "engine/clock.h"
#include "engine/text.h"
#include "persistence/full_player.h"
#include "persistence/player_save.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_session.h"
#include "quests/quest_manager.h"
#include "world/map_zone_manager.h"

using LoadedPlayer = StoredPlayerTest;

TEST_F(LoadedPlayer, EverythingIsBackAfterARestart) {
  // Taken once, so that the quests put in and those read back after the restart carry the same
  // time.
  const int64_t tomorrow = UtcSeconds() + 86400;
  const std::vector<QuestSaveData> quests{{"quest_1_1", 3, 5, 0, 3},
                                          {"quest_1_2", 1, 4, 0, 2},
                                          {"daily_tropical_1", 3, 15, 0, 0, 0, tomorrow}};
  {
    PlayerSession session;
    auto& purse = session.Part<PlayerCurrency>();
    EXPECT_EQ(purse.gold, 50'000'000);
    EXPECT_EQ(session.Own<PlayerHealth>().hp, 15000);
    purse.RemoveGold(1'000'000);
    // This is more than the player owns; the balance must end at 0 and not below.
    purse.RemovePearls(60'000'000);
    // The reward goes through the database while the removals above act on the ship. Nothing here
    // waits for it before the session closes, so both kinds of change have to meet in the stored
    // row.
    session.db.AddPlayerRewardAsync(session.playerId, 500, 0, 70);
    auto& elite = session.Part<PlayerElite>();
    elite.AddElitePoints(80000);
    elite.UnlockElite(EliteDef::GhostShipLevel);
    elite.SetEquippedElite(2);
    elite.SetWornElite(EliteDef::GhostShipLevel);
    session.Part<PlayerHealth>().TakeDamage(100);
    PlayerState progress;
    progress.playerLevel = 2;
    progress.questData = quests;
    session.Part<QuestManager>().Apply(progress);
    session.Part<MapZoneManager>().ServerSetMap("2-1", 300, 12);
  }
  PlayerSession session;
  // The other player's ship goes to the same map and spot, so that the checks on foreign parts
  // look at a ship that is near.
  session.sea.ServerShip(session.other).Get<MapZoneManager>()->ServerSetMap("2-1", 300, 12);
  session.sea.StepFor(0.2);
  const auto& purse = session.Own<PlayerCurrency>();
  // 50,000,000 less the 1,000,000 removed, plus the reward of 500.
  EXPECT_EQ(purse.gold, 49'000'500);
  EXPECT_EQ(purse.pearls, 0);
  EXPECT_EQ(purse.exp, 70);
  const auto& elite = session.Foreign<PlayerElite>();
  EXPECT_EQ(elite.equippedElite, 2);
  EXPECT_EQ(elite.wornElite, EliteDef::GhostShipLevel);
  EXPECT_EQ(session.Own<PlayerHealth>().hp, 14900);
  // The maximum has grown to 76,000, but the hull is not filled up: hp stays at 15,000 - 100 =
  // 14,900.
  EXPECT_EQ(session.Own<PlayerHealth>().maxHp, 76000);
  EXPECT_EQ(session.Own<MapZoneManager>().currentMapId.Get(), "2-1");
  EXPECT_LT(Distance(session.ship.Position().XY(), {300, 12}), 1);
  EXPECT_EQ(session.Own<QuestManager>().playerLevel, 2);
  // Index 1 is quest_1_2, whose third value above, 4, is its number of kills.
  EXPECT_EQ(session.Own<QuestManager>().GetQuestKills(1), 4);
  PlayerSavePayload saved;
  session.Part<QuestManager>().AddTo(saved);
  EXPECT_EQ(saved.questData, quests);

  EXPECT_EQ(session.Foreign<PlayerCurrency>().gold, 0) << "nobody else's business";
  EXPECT_EQ(session.Foreign<QuestManager>().progress.Size(), 0);
}

TEST_F(LoadedPlayer, WhoOnlyLooksAroundLosesNothing) {
  PlayerSavePayload before{FullPlayer(), PlayerSession::playerId};
  // Empties each item list of the full player through its member pointer; the lines below then set
  // up a chosen state.
  for (const auto& slot : inventorySlots) (before.*slot.items).clear();
  before.equipmentItems = {{"equip_armor", 1}, {"equip_gunpowder", 2}};
  before.mapId = "2-1";
  // Halves are exact in a float, so the position can be compared after its way through the
  // database.
  before.posX = 299.5f;
  before.posY = 12.5f;
  before.selectedAmmo = "ammo_flares";
  before.selectedHarpoon = "harpoon_iron";
  before.ownedElites = {2, 97};
  before.equippedElite = 2;
  before.elitePoints = 81000;
  before.wornElite = 97;
  before.pirateCount = 5;
  before.playerLevel = 3;
  // Five different numbers, so that two swapped columns would show.
  before.questData = {{"quest_1_1", 1, 2, 3, 4, 5}};
  DatabaseConnection db(connectionString);
  WritePlayer(db, before, {});
  { PlayerSession session; }
  ExpectSame(ReadPlayer(db, before.playerId), before);
}

TEST_F(LoadedPlayer, TheSunkAreStillSunk) {
  {
    PlayerSession session;
    // Far more damage than the 15,000 hp of a new player, so one hit sinks the ship. The two
    // seconds after it bring the ship to Revor, while deathMapId keeps the place where it sank.
    session.Part<PlayerHealth>().TakeDamageFromNpc(99999, "Old Marrow", 60);
    session.sea.StepFor(2);
    EXPECT_EQ(session.Part<MapZoneManager>().currentMapId.Get(), "Revor");
  }
  PlayerSession session;
  const auto& health = session.Part<PlayerHealth>();
  EXPECT_TRUE(health.isDead);
  EXPECT_EQ(health.hp, 0);
  EXPECT_EQ(health.deathMapId, "1-1");
  EXPECT_EQ(session.Part<MapZoneManager>().currentMapId.Get(), "Revor");
}

TEST_F(LoadedPlayer, LargeGainsAreReported) {
  MakeWebTables();
  PlayerSession session;
  // The first reward stays one below each limit and must leave no row. The next adds 500 pearls to
  // 50,000,499, which is reported with the new balance of 50,000,999. The last two are 50,000 of
  // one currency each.
  for (auto [gold, pearls, exp] :
       {std::array{49'999, 499, 99'999}, {0, 500, 0}, {0, 50'000, 0}, {50'000, 0, 0}})
    session.db.AddPlayerRewardAsync(session.playerId, gold, pearls, exp);
  bool isRefused = false;  // what was paid comes back
  // The refund of 600 pearls and 20,000,000 gold is larger than the gains above, but it must not
  // be reported as a gain.
  session.db.Settle(
      "Bid", {{session.playerId, {.gold = 20'000'000, .pearls = 600}}},
      [](Deal&) { throw Refusal("Too low."); }, [&](const DealResult<>&) { isRefused = true; });
  while (!isRefused) session.sea.Step();
  // Lets background work finish before its rows are read.
  Workers().Drain();
  std::vector<std::string> rows;
  DatabaseConnection db(connectionString);
  for (const auto& row :
       db.Select("SELECT * FROM admin_suspicions ORDER BY amount_delta, currency"))
    rows.push_back(Concat(row.Get<std::string>("username"), ' ', row.Get<std::string>("kind"), ' ',
                          row.Get<int>("current_amount"), ' ', row.Get<std::string>("details")));
  // Sorted by amount and then currency, so the gold comes before the pearls although it was paid
  // later.
  EXPECT_EQ(rows, (std::vector<std::string>{
                      "Anne fast_gain 50000999 +500 pearls from game server event",
                      "Anne large_gain 50099999 +50,000 gold from game server event",
                      "Anne large_gain 50050999 +50,000 pearls from game server event"}));
}
