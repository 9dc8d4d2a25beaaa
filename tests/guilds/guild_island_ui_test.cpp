/*
 * Plays the server's part towards the client's guild island screens: messages are sent with Say,
 * buttons are pressed, and the texts shown and the orders that reach the server are compared. The
 * server's own GuildIslandSystem is removed, so the handlers of the fixture collect the orders as
 * plain strings. The last test works with a real tower in the server world instead and looks at
 * its copy on the client. Code inside a WorldScope of server acts there; the steps after it let
 * the change reach the client.
 */
#include "guilds/guild_island_ui.h"

#include "client/harbour.h"
#include "client/hud/reward_notification_ui.h"
#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "client/shell/localization_manager.h"
#include "engine/clock.h"
#include "engine/draw/sprite_renderer.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "npc/npc_ship.h"
#include "protocol/guild_messages.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

namespace {

class GuildIslandUITest : public testing::Test, protected Harbour {
 protected:
  GuildIslandUITest() {
    // Comes first, since the system removed below must already exist in the server world.
    EnterWorld();
    WorldScope scope(server);
    server.Destroy(server.FindFirst<GuildIslandSystem>());  // the test speaks for it
    net.Handle<GuildIslandBuildTowerMessage>([this](Connection&, auto& order) {
      orders.push_back(Concat("build ", *order.islandId, " ", order.slot));
    });
    net.Handle<GuildIslandUpgradeMessage>([this](Connection&, auto& order) {
      orders.push_back(
          Concat("upgrade ", *order.islandId, " ", order.slot, " to ", order.targetLevel));
    });
  }
  // An island whose second place has a hurt tower; all others are empty.
  static GuildIslandSnapshotMessage Snapshot() {
    std::vector<GuildIslandTowerEntry> towers(12);
    // An entry names its own place, counted from 0, so the twelve need distinct numbers even where
    // no tower stands.
    for (uint8_t slot = 0; slot < 12; ++slot) towers[slot].slot = slot;
    towers[1] = {.slot = 1,
                 .level = 1,
                 .hp = 50'000,
                 .maxHp = 100'000,
                 .minDamage = 300,
                 .maxDamage = 500,
                 .reloadSeconds = 3,
                 .alive = true};
    return {.islands = {{{"5-1", "AAA", 1, towers}}},
            .buildExtraTowerGoldCost = 1'000'000,
            .level2UpgradePearlsCost = 200'000,
            .level3UpgradePearlsCost = 350'000};
  }
  Object& Part(const char* name) { return *Element("IslandsContent").FindBelow(name); }
  void Press(Object& button) {
    button.Get<Button>()->Click();
    // Gives the order time to reach the server's handler before the test goes on.
    StepFor(0.1);
  }
  Object& Cell(const std::string& name) {  // the pattern of the rows comes first
    return *Part("List").FindBelow("Content")->Children()[1]->FindBelow(name);
  }

  std::vector<std::string> orders;
};

TEST_F(GuildIslandUITest, GivesOrdersForTheChosenTower) {
  Element("GuildPanel").Get<Window>()->Open();
  Say(GuildInfoResponseMessage{
      .inGuild = true, .guildId = 1, .myRole = GuildRole::Leader, .ownedIslandCount = 1});
  Element("GuildPanel").Get<Tabs>()->Choose(3);
  Say(Snapshot());
  // The first place is chosen without a click; slot 0 is shown as Tower 1.
  EXPECT_EQ(TextOf("SelectedTitle"), "Island 5-1 - Tower 1");
  Press(Part("BuildBtn"));
  // The cells are named by slot, counted from 0, so this is the hurt tower at slot 1, and the
  // upgrade order below carries that same 1.
  Press(Cell("Tower1"));
  EXPECT_EQ(TextOf("HpLine"), "HP: 50,000 / 100,000");
  // The cut skips the first 17 characters and ends just after the start of the L3 line. Level 2 is
  // worth 1.2 times the damage and hit points (300 to 360, 100,000 to 120,000) and 0.9 times the
  // reload (3 to 2.7).
  EXPECT_EQ(TextOf("ChangeTxt").substr(17, 47), "L2 -> DMG 360-600, HP 120,000, Reload 2.7s\nL3 -");
  // A tower already stands there.
  EXPECT_FALSE(Part("BuildBtn").Get<Button>()->interactable);
  Press(Part("Upgrade3Btn"));
  EXPECT_EQ(orders, (std::vector<std::string>{"build 5-1 0", "upgrade 5-1 1 to 3"}));

  Say(GuildIslandSnapshotMessage{});  // it is lost
  EXPECT_EQ(TextOf("SelectedTitle"), "Select a tower slot above");
  EXPECT_TRUE(Part("EmptyState").IsActive());
}

TEST_F(GuildIslandUITest, TellsWhoseTheIslandsAre) {
  Say(GuildIslandOwnershipMapMessage{{{{"5-1", "AAA"}, {"8-2", ""}}}});
  EXPECT_EQ(TextOf("5-1 txt"), "AAA");
  // Changes one island on top of the map sent before; 8-2 had no owner until now.
  Say(GuildIslandCapturedMessage{"8-2", "BBB"});
  EXPECT_EQ(TextOf("8-2 txt"), "BBB");

  LocalizationManager::EnsureExists().SetLanguage("de", false);
  // The server speaks English, with a number inside the sentence; the client has to recognise the
  // sentence and show it in the chosen language.
  Say(GuildIslandActionResultMessage{false, "You can repair this tower in 15s."});
  bool isRead = false;
  player.ForEach<Text>([&](const Text& text) {
    // Looks below the notification alone, so the same words elsewhere on the screen would not
    // count.
    if (text.GetObject().GetAbove<RewardNotificationUI>())
      isRead |= text.GetText().starts_with("Du kannst diesen Turm in ");
  });
  EXPECT_TRUE(isRead);

  StopServer();
  StepFor(0.5);
  // The owners are forgotten with the connection, so no stale tag stays on the map.
  EXPECT_EQ(TextOf("5-1 txt"), "");
}

TEST_F(GuildIslandUITest, TowersShowWhoHoldsThemAndHowTheyFare) {
  NpcShip* tower = nullptr;
  {
    WorldScope scope(server);
    auto& ship = *client->Player()->Get<ShipRouteMove>();
    // The ship carries the same tag as the tower, which makes the flag count as its own guild's.
    ship.SetGuildTag("AAA");
    auto& island = *server.FindFirst<GuildIslandSpawner>();
    tower = island.SpawnTowerForSlotServer(7)->Get<NpcShip>();
    tower->Get<GuildIslandTower>()->ServerSetOwnership(1, "AAA", 7);
    // Brings the player to the tower's map, so that the client gets a copy of it.
    ship.Get<MapZoneManager>()->ServerSetMap(island.islandId, -6, 306);
  }
  StepFor(1);
  // The net id links the server's tower to the client's copy. The flag and ruin pointers taken
  // from it serve to the end of the test, as the tower keeps its object through fall and return.
  const Object& seen = FindSpawned(tower->NetId())->GetObject();
  const auto* flag = seen.Child("Ship/Flag")->Get<SpriteRenderer>();
  const auto* ruin = seen.Child("Ruin")->Get<SpriteRenderer>();
  EXPECT_GT(flag->Tint().g, flag->Tint().r);  // the own guild's
  {
    WorldScope scope(server);
    tower->Get<GuildIslandTower>()->ServerSetOwnership(2, "BBB", 7);
  }
  StepFor(0.2);
  // Another guild's flag is more red than green.
  EXPECT_GT(flag->Tint().r, flag->Tint().g);
  EXPECT_FALSE(ruin->IsEnabled());
  {
    WorldScope scope(server);
    tower->TakeDamage(tower->hp, *client, false, false);
  }
  StepFor(3);
  EXPECT_TRUE(ruin->IsEnabled());
  EXPECT_FALSE(flag->IsEnabled());
  {
    WorldScope scope(server);
    tower->ServerRespawnGuildTower();
  }
  StepFor(1);
  EXPECT_FALSE(ruin->IsEnabled());
  EXPECT_TRUE(flag->IsEnabled());
}

}  // namespace
