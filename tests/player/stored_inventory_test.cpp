#include <thread>

#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "persistence/test_database.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/sea_test.h"

namespace {

constexpr int playerId = 7;

// A run of the server, on which one player logs in.
struct Session {
  Session() {
    Object& ship = inventory.GetObject();
    db.BeginStoredState(ship, playerId);
    std::optional<PlayerLoadResult> loaded;
    db.LoadAllPlayerDataAsync(playerId, [&](PlayerLoadResult result) { loaded = result; });
    while (!loaded) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      sea.Step();
    }
    ship.Get<PlayerElite>()->Apply(*loaded);
    inventory.Apply(*loaded);
    db.FinishStoredState(ship, *loaded);
    sea.StepFor(0.2);
  }
  ~Session() {
    db.BeginShutdown();
    db.SaveAllPlayerData(inventory.GetObject());
    db.FlushAllCacheToMySQL();
  }

  PlayerState SeenByItsOwner() {
    WorldScope scope(client);
    PlayerSavePayload state;
    sea.OwnShip(client).Get<PlayerInventory>()->AddTo(state);
    state.premiumTrialGranted = false;  // the server's own business
    return state;
  }

  Sea sea;
  DatabaseManager& db = sea.server.Create("DatabaseManager").Add<DatabaseManager>();
  World& client = sea.Join();
  PlayerInventory& inventory = *sea.ServerShip(client).Get<PlayerInventory>();
};

class StoredInventory : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    if (!IsSkipped()) EnsureTables(connectionString);
  }
};

}  // namespace

TEST_F(StoredInventory, EverythingIsBackAfterARestart) {
  PlayerState before;
  {
    Session session;
    PlayerInventory& inventory = session.inventory;
    EXPECT_NEAR(inventory.GetPremiumSecondsRemaining(), 3 * 86400, 5) << "a new player's gift";
    inventory.AddToStorage("cannon_50pound", 26);
    EXPECT_TRUE(inventory.MoveToActive("cannon_50pound", 25));
    EXPECT_FALSE(inventory.MoveToActive("cannon_50pound", 1)) << "the starter ship is full";
    inventory.AddSailToEquipped("sail_basic", 2);
    inventory.AddSailToStorage("sail_small", 3);
    inventory.AddAmmo("ammo_hollow", 400);
    inventory.AddAmmo("speed_stone", 5);
    inventory.AddHarpoon("harpoon_iron", 6);
    inventory.AddRocket("rocket_elmo", 7);
    inventory.AddEquipment("equip_armor", 8);
    inventory.SetEquipmentActive("equip_armor", true);
    inventory.AddCrewEquip("crew_dagger", 9);
    inventory.AddBooster("booster_vision", 1);
    inventory.AddPirates(300);
    inventory.AddPirates(20, true);
    inventory.MovePiratesToEquipped(100);
    session.sea.StepFor(0.2);
    before = session.SeenByItsOwner();
    EXPECT_EQ(before.ammoItems.size(), 2);
  }
  EXPECT_EQ(DatabaseConnection(connectionString)
                .SelectValue<int>("SELECT quantity FROM player_inventory WHERE player_id=@id AND "
                                  "slot='active' AND item_id='cannon_50pound'",
                                  {{"id", playerId}}),
            25);
  Session session;
  PlayerState after = session.SeenByItsOwner();
  for (const auto& slot : inventorySlots) {
    auto &was = before.*slot.items, &is = after.*slot.items;
    EXPECT_TRUE(was.size() == is.size() && std::is_permutation(was.begin(), was.end(), is.begin()))
        << slot.name;
    was = is;
  }
  EXPECT_EQ(after, before);
  EXPECT_EQ(session.inventory.Identity()->visionRange, 15);
}

TEST_F(StoredInventory, DamagedRowsLeaveAUsablePlayer) {
  DatabaseConnection db(connectionString);
  const auto put = [&](const char* slot, const char* item, int quantity) {
    db.Execute(
        "INSERT INTO player_inventory (player_id, slot, item_id, quantity) VALUES "
        "(@id, @slot, @item, @quantity)",
        {{"id", playerId}, {"slot", slot}, {"item", item}, {"quantity", quantity}});
  };
  put("active", "cannon_50pound", 30);
  put("active", "cannon_repair_l1", 4);
  put("active", "cannon_wooden", 5);
  put("storage", "cannon_30pound", -3);
  put("sails_equipped", "sail_basic", 4);
  put("rockets", "ammo_hollow", 4);
  put("nowhere", "ammo_hollow", 4);

  Session session;
  const PlayerState seen = session.SeenByItsOwner();
  EXPECT_EQ(seen.activeItems, (ItemList{{"cannon_50pound", 25}}));
  EXPECT_EQ(CountOf(seen.storageItems, "cannon_50pound"), 5);
  EXPECT_EQ(CountAll(seen.storageItems), 9);
  EXPECT_EQ(seen.equippedSails, (ItemList{{"sail_basic", 4}}));
  EXPECT_TRUE(seen.rocketItems.empty());
  EXPECT_FALSE(session.inventory.CanAddSail(1));
  EXPECT_TRUE(session.inventory.MoveSailToStorage("sail_basic", 4));
}
