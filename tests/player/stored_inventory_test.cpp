/*
 * Checks that an inventory survives the way through the database. A PlayerSession loads the player
 * when it is made and saves when it is destroyed, so two sessions in a row act as a restart. The
 * first test compares what the owner's client sees before and after; the second writes rows by
 * hand first and checks what loading makes of them.
 */
#include "persistence/player_save.h"
#include "player/player_inventory.h"
#include "player/player_session.h"

using StoredInventory = StoredPlayerTest;

static constexpr int playerId = PlayerSession::playerId;

// Collects the state from the client's copy, so a comparison covers the sending to the owner as
// well as the saving. Step the sea after a change, or this still returns the old state.
static PlayerState SeenByItsOwner(PlayerSession& session) {
  WorldScope scope(session.client);
  PlayerSavePayload state;
  session.Own<PlayerInventory>().AddTo(state);
  state.premiumTrialGranted = false;  // the server's own business
  return state;
}

TEST_F(StoredInventory, EverythingIsBackAfterARestart) {
  PlayerState before;
  {
    // The inner block matters: its end destroys the session, and that is what writes the player to
    // the database. The query and the second session below depend on it.
    PlayerSession session;
    auto& inventory = session.Part<PlayerInventory>();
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
    before = SeenByItsOwner(session);
    EXPECT_EQ(before.ammoItems.size(), 2);
  }
  EXPECT_EQ(DatabaseConnection(connectionString)
                .SelectValue<int>("SELECT quantity FROM player_inventory WHERE player_id=@id AND "
                                  "slot='active' AND item_id='cannon_50pound'",
                                  {{"id", playerId}}),
            25);
  PlayerSession session;
  PlayerState after = SeenByItsOwner(session);
  // Rows may come back in another order, so each slot is compared without regard to order. The
  // loaded list is then copied over the old one, and the comparison after the loop can test the
  // remaining fields exactly.
  for (const auto& slot : inventorySlots) {
    auto &was = before.*slot.items, &is = after.*slot.items;
    EXPECT_TRUE(was.size() == is.size() && std::is_permutation(was.begin(), was.end(), is.begin()))
        << slot.name;
    was = is;
  }
  EXPECT_EQ(after, before);
  EXPECT_EQ(session.Part<PlayerInventory>().Identity()->visionRange, 15);
}

TEST_F(StoredInventory, DamagedRowsLeaveAUsablePlayer) {
  DatabaseConnection db(connectionString);
  // Writes a row past the checks of the inventory. This has to happen before the session is made,
  // because its constructor loads the player.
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

  PlayerSession session;
  const PlayerState seen = SeenByItsOwner(session);
  EXPECT_EQ(seen.activeItems, (ItemList{{"cannon_50pound", 25}}));
  // Of 30 cannons 25 fit and 5 go to storage. The 4 pieces of cannon_repair_l1 are moved there
  // too, which makes 9. The wooden cannons and the negative row are dropped.
  EXPECT_EQ(CountOf(seen.storageItems, "cannon_50pound"), 5);
  EXPECT_EQ(CountAll(seen.storageItems), 9);
  EXPECT_EQ(seen.equippedSails, (ItemList{{"sail_basic", 4}}));
  EXPECT_TRUE(seen.rocketItems.empty());
  // The four sails stay equipped and leave no room for another, but they can still be taken down.
  EXPECT_FALSE(session.Part<PlayerInventory>().CanAddSail(1));
  EXPECT_TRUE(session.Part<PlayerInventory>().MoveSailToStorage("sail_basic", 4));
}
