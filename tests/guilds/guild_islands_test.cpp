/*
 * Runs guild islands from end to end: a game server with its database, logged-in players who send
 * orders, and blows dealt straight to the towers on the server. Most tests begin with Join and
 * LetAnneTakeTheIsland, then send orders with Order and compare the answer, the server's towers
 * and the stored rows. Rows meant to be loaded at the start are written while the server is
 * stopped. Steps move the game along, while long waits such as building come from PassTime, which
 * shifts the UTC clock; the fixture adds up the shifts and takes them back at the end.
 */
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/numbers.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "guilds/guild_system.h"
#include "npc/npc_ship.h"
#include "player/player_inventory.h"
#include "protocol/guild_island_messages.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {

// Anne leads AAA and Carl is one of its members; Bob leads BBB.
class GuildIslandsTest : public GameServerTest {
 protected:
  struct Member {
    TestPlayer* player = nullptr;
    // An answer is stored with + for success or - for refusal in front of its text.
    std::vector<std::string> answers, news;
    std::vector<GuildIslandSnapshotMessage> snapshots;
    int attacks = 0;
  };

  void SetUp() override {
    GameServerTest::SetUp();
    // When the base class has skipped the test, nothing below may touch the database.
    if (IsSkipped()) return;
    // The order matters: the rows below take Anne, Bob and Carl to be players 1, 2 and 3.
    for (const char* name : {"Anne", "Bob", "Carl", "Dora"}) CreateAccount(name);
    Sql("INSERT INTO guilds (id, name, tag, leader_id, treasury, treasury_pearls) VALUES "
        "(1, 'Aces', 'AAA', 1, 5000000, 2000000), (2, 'Bees', 'BBB', 2, 0, 0)");
    Sql("INSERT INTO guild_members VALUES (1, 1, 1), (1, 3, 0), (2, 2, 1)");
  }
  void TearDown() override {
    // The shifted clock would otherwise carry over into the next test.
    ShiftUtc(-shifted);
    GameServerTest::TearDown();
  }

  void Sql(const std::string& sql) { DatabaseConnection(connectionString).Execute(sql); }
  int64_t Read(const std::string& sql) {
    // No value reads as -1, which keeps a missing row apart from a real 0.
    return DatabaseConnection(connectionString).SelectValue<int64_t>(sql).value_or(-1);
  }
  int64_t Treasury() { return Read("SELECT treasury FROM guilds WHERE id=1"); }

  Member& Join(const std::string& name) {
    // The handlers below keep a reference to this entry; a std::map leaves it in place when more
    // members are added.
    Member& member = members[name] = {&LogIn(name)};
    // Dora belongs to no guild, so waiting for her guild would not end.
    if (name != "Dora")
      WaitUntil([&] { return GuildSystem::GetGuildId(Stored<int>("player_id", name)) > 0; });
    // Picks this player's world, so that Current() is that player's connection and not another's.
    WorldScope scope(member.player->world);
    NetClient& net = NetClient::Current();
    net.Handle<GuildIslandActionResultMessage>([&](auto& answer) {
      member.answers.push_back(Concat(answer.success ? "+" : "-", answer.message.value_or("")));
    });
    net.Handle<GuildIslandCapturedMessage>([&](auto& message) {
      member.news.push_back(Concat(*message.islandId, " ", message.newOwnerTag.value_or("")));
    });
    net.Handle<GuildIslandSnapshotMessage>(
        [&](auto& snapshot) { member.snapshots.push_back(snapshot); });
    net.Handle<GuildIslandAttackToastMessage>([&](auto&) { ++member.attacks; });
    return member;
  }
  // Sends an order after the pause between two and returns what the player reads.
  template <class M>
  std::string Order(Member& member, const M& order) {
    // Longer than the 3 seconds the server demands between two orders of a player.
    StepFor(3.1);
    member.answers.clear();
    member.player->Send(order);
    WaitUntil([&] { return !member.answers.empty(); });
    return member.answers.back();
  }
  void PassTime(int64_t seconds) {
    ShiftUtc(seconds);
    shifted += seconds;
    StepFor(5.1);  // the next look at repairs and building sites
  }

  std::vector<NpcShip*> Towers(const std::string& islandId = "5-1") {
    std::vector<NpcShip*> towers;
    server->ForEach<GuildIslandTower>([&](GuildIslandTower& tower) {
      if (tower.islandId == islandId) towers.push_back(tower.Get<NpcShip>());
    });
    return towers;
  }
  NpcShip* Tower(int number) {
    // Players count towers from 1 and slots count from 0, so tower 2 is slot 1. An island without
    // extra buildings has towers in the odd slots, which are the even numbers 2 to 12.
    for (NpcShip* ship : Towers())
      if (ship->Get<GuildIslandTower>()->slot == number - 1) return ship;
    return nullptr;
  }
  void WaitForTowers(size_t count = 6) {
    // Waiting for 8-2 as well shows that loading got beyond the island under test.
    WaitUntil([&] { return Towers().size() == count && Towers("8-2").size() == 6; });
  }
  void Hit(NpcShip& tower, const std::string& name, int damage) {
    tower.TakeDamage(damage, *ServerShip(name)->Owner(), false, false);
  }
  // Gives AAA the island, with whole towers.
  void LetAnneTakeTheIsland() {
    WaitForTowers();
    // Exactly the remaining hit points, so Anne does all of the damage.
    for (NpcShip* tower : Towers()) Hit(*tower, "Anne", tower->hp);
    WaitUntil([&] { return Towers()[0]->Get<GuildIslandTower>()->ownerTag == "AAA"; });
    // Fallen towers rise again 30 seconds after the capture; before that they are ruins.
    StepFor(30.1);
  }

  std::map<std::string, Member> members;
  int64_t shifted = 0;
};

TEST_F(GuildIslandsTest, ItsGuildMendsAndNeverHitsItsTowers) {
  TestPlayer& anne = *Join("Anne").player;
  LetAnneTakeTheIsland();
  NpcShip& tower = *Tower(2);
  const Vec3 place = tower.GetObject().Position();
  ServerShip("Anne")->Get<MapZoneManager>()->ServerTeleportToMap("5-1", place.x + 2, place.y);
  auto& bag = *ServerShip("Anne")->Get<PlayerInventory>();
  bag.AddToActive("cannon_repair_l1", 2);
  bag.AddToActive("cannon_50pound", 25);
  bag.AddEquipment("equip_gunpowder", 1);
  for (const char* ammo : {"ammo_repair_l1", "ammo_hollow"}) bag.AddAmmo(ammo, 100);
  // How many hit points the tower gains, and how many rounds that takes.
  const auto fire = [&](const char* ammo) {
    // Leaves time for the guns between two shots.
    StepFor(5.1);
    const int hp = tower.hp, rounds = bag.GetAmmoCount(ammo);
    {
      WorldScope own(anne.world);
      // The shot is ordered from the client's world, on the client's copy of the tower, and so
      // takes the same way as a player's click.
      anne.Ship()->Get<NpcClickAttack>()->CmdAttackNpc(FindSpawned(tower.NetId()), ammo);
    }
    StepFor(0.2);
    return std::pair(tower.hp - hp, rounds - bag.GetAmmoCount(ammo));
  };
  // 126 is what the two volleys below mend together: 60, then 66 with gunpowder. The third finds
  // the tower whole and must cost no rounds.
  tower.hp = tower.maxHp - 126;
  // No damage and no ammunition spent: the guild's own tower is no target.
  EXPECT_EQ(fire("ammo_hollow"), std::pair(0, 0));
  EXPECT_EQ(fire("ammo_repair_l1"), std::pair(60, 2));
  bag.SetEquipmentActive("equip_gunpowder", true);
  EXPECT_EQ(fire("ammo_repair_l1"), std::pair(66, 2));
  EXPECT_EQ(fire("ammo_repair_l1"), std::pair(0, 0)) << "it is whole";
  tower.hp = 0;
  tower.isDead = true;
  EXPECT_EQ(fire("ammo_repair_l1"), std::pair(0, 0)) << "it is a ruin";
}

TEST_F(GuildIslandsTest, FallsToTheGuildThatDidMostOfTheDamage) {
  StopServer();
  Sql("REPLACE INTO guild_islands VALUES ('5-1', 7, 1)");
  // The second row is an upgrade that would end far in the future; the capture has to wipe it out
  // together with the extra tower in slot 0.
  Sql("REPLACE INTO guild_island_towers (island_id, slot, level, is_upgrading, "
      "upgrade_target_level, "
      "upgrade_finish_unix) VALUES ('5-1', 0, 2, 0, 0, 0), ('5-1', 1, 1, 1, 3, 99999999999)");
  StartServer();
  Join("Anne");
  Join("Bob");
  const Member& guest = Join("Dora");
  WaitForTowers(7);
  ASSERT_EQ(Towers().size(), 7);  // T1 was built
  EXPECT_EQ(Tower(1)->maxHp, 120'000);
  // Level 2 raises the maximum to 120,000, but the hit points do not follow it.
  EXPECT_EQ(Tower(1)->hp, 100'000);

  // With 100,000 hit points in each tower, Anne takes 60,000 and Bob the remaining 40,000. Bob
  // strikes the last blow everywhere, yet AAA did more and gets the island.
  for (NpcShip* tower : Towers()) Hit(*tower, "Anne", 60'000);
  for (NpcShip* tower : Towers()) Hit(*tower, "Bob", 60'000);
  WaitUntil([&] { return !guest.news.empty(); });
  // Dora reads the news too, although she is in no guild.
  EXPECT_EQ(guest.news, std::vector<std::string>{"5-1 AAA"});
  StepFor(29);
  EXPECT_TRUE(Tower(2)->isDead);
  StepFor(1.5);
  ASSERT_EQ(Towers().size(), 6);  // what the former owner had is gone
  for (NpcShip* tower : Towers()) {
    EXPECT_EQ(tower->hp, 100'000);
    EXPECT_FALSE(tower->isDead);
  }
  EXPECT_EQ(Tower(2)->npcName, "<color=#FFD700>[AAA]</color> Tower 2");
  WaitUntil(
      [&] { return Read("SELECT owner_guild_id FROM guild_islands WHERE island_id='5-1'") == 1; });
  // Counts the rows that differ from a fresh island, where odd slots have level 1, even slots
  // level 0 and nothing is being upgraded.
  EXPECT_EQ(Read("SELECT COUNT(*) FROM guild_island_towers WHERE island_id='5-1' AND "
                 "(is_upgrading OR level != slot % 2)"),
            0);

  Hit(*Tower(2), "Anne", 1000);  // its friend
  EXPECT_EQ(Tower(2)->hp, 100'000);
  EXPECT_EQ(GuildIslandSystem::GetMarketDiscountPercentForPlayer(1), 3);
  EXPECT_FLOAT_EQ(GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(1), 1.6666666f);
  EXPECT_EQ(GuildIslandSystem::GetOwnedIslandBonusCountForPlayer(2), 0);
}

TEST_F(GuildIslandsTest, ThreeOfThemPayMost) {
  StopServer();
  // Guilds 1, 2 and 3 own one, two and four islands. Rows may already be there from the first
  // start, hence the update on a duplicate key.
  Sql("INSERT INTO guild_islands VALUES ('5-1', 1, 1), ('5-2', 2, 1), ('6-1', 2, 1), "
      "('6-2', 3, 1), ('7-1', 3, 1), ('7-2', 3, 1), ('8-1', 3, 1) "
      "ON DUPLICATE KEY UPDATE owner_guild_id=VALUES(owner_guild_id)");
  StartServer();
  WaitForTowers();
  const struct {
    int guildId;
    float discount;
    int rocket;  // of 5,000
  } guilds[] = {{1, 3, 5083}, {2, 6, 5167}, {3, 9, 5250}};
  for (auto& [guildId, discount, rocket] : guilds) {
    // Moves player 1 into each guild in turn; nobody needs to be logged in for these lookups.
    server->FindFirst<GuildSystem>()->SetPlayerGuildTag(1, "AAA", guildId);
    EXPECT_EQ(GuildIslandSystem::GetMarketDiscountPercentForPlayer(1), discount);
    const float bonus = GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(1);
    EXPECT_EQ(RoundHalfEven((bonus / 100 + 1) * 5000), rocket);
  }
}

TEST_F(GuildIslandsTest, TakesOrdersFromThoseWhoMayGiveThem) {
  Member &anne = Join("Anne"), &bob = Join("Bob"), &carl = Join("Carl");
  LetAnneTakeTheIsland();
  const struct {
    Member& member;
    std::string answer;
    std::variant<GuildIslandBuildTowerMessage, GuildIslandUpgradeMessage, GuildIslandRepairMessage,
                 GuildIslandRepairAllMessage>
        order;
  } refused[] = {
      {bob, "-Your guild does not own this island.", GuildIslandBuildTowerMessage{"5-1", 0}},
      {carl, "-Only Leader/Co-Leader can build towers.", GuildIslandBuildTowerMessage{"5-1", 0}},
      {carl, "-Only Leader/Co-Leader can upgrade towers.", GuildIslandUpgradeMessage{"5-1", 1, 2}},
      {anne, "-Invalid tower slot.", GuildIslandBuildTowerMessage{"5-1", 12}},
      {anne, "-This tower cannot be built right now.", GuildIslandBuildTowerMessage{"5-1", 1}},
      {anne, "-Invalid target level.", GuildIslandUpgradeMessage{"5-1", 1, 4}},
      {anne, "-Empty slot cannot be upgraded.", GuildIslandUpgradeMessage{"5-1", 0, 2}},
      {anne, "-Tower is already at full HP.", GuildIslandRepairMessage{"5-1", 1}},
      {anne, "-No eligible towers to repair yet.", GuildIslandRepairAllMessage{"5-1"}},
      {anne, "-Island not found.", GuildIslandRepairAllMessage{"9-9"}},
  };
  for (const auto& [member, answer, order] : refused)
    EXPECT_EQ(std::visit([&](auto& message) { return Order(member, message); }, order), answer);
  // Not one of the refusals has cost gold.
  EXPECT_EQ(Treasury(), 5'000'000);
  // Sent directly, since Order would wait out the pause. The order before it was refused, and that
  // starts the pause as well.
  anne.player->Send(GuildIslandRepairAllMessage{"5-1"});
  StepFor(0.1);
  EXPECT_EQ(anne.answers.back(), "-Please wait 3s before next action.");
}

TEST_F(GuildIslandsTest, BuildsAndUpgradesWhatIsPaidOnce) {
  Member& anne = Join("Anne");
  Member& carl = Join("Carl");
  Sql("UPDATE guild_members SET role=2 WHERE player_id=3");
  // Enough for one building at 1,000,000 but not for two, so the two orders sent together compete
  // for the same gold.
  Sql("UPDATE guilds SET treasury=1500000 WHERE id=1");
  LetAnneTakeTheIsland();
  StepFor(3);
  anne.player->Send(GuildIslandBuildTowerMessage{"5-1", 0});
  carl.player->Send(GuildIslandBuildTowerMessage{"5-1", 2});
  WaitUntil([&] { return anne.answers.size() + carl.answers.size() == 2; });
  std::vector<std::string> answers{anne.answers[0], carl.answers[0]};
  // Either player may win the race. The plus sign sorts before the minus sign, which puts the
  // success first.
  std::ranges::sort(answers);
  EXPECT_TRUE(answers[0].starts_with("+Build started for T")) << answers[0];
  EXPECT_EQ(answers[1], "-Not enough guild gold in treasury.");
  EXPECT_EQ(Treasury(), 500'000);

  // Going from level 1 to 3 pays for both levels at once: 200,000 + 350,000 pearls.
  EXPECT_EQ(Order(anne, GuildIslandUpgradeMessage{"5-1", 1, 3}),
            "+Upgrade started for T2 -> L3 (-550,000 pearls).");
  Hit(*Tower(4), "Anne", 1);  // nothing
  StopServer();
  // The clock runs on while the server is down. The building needs 300 seconds, so it is not ready
  // at 299 and stands after the next 7.
  PassTime(299);
  StartServer();
  WaitForTowers();
  PassTime(7);
  EXPECT_EQ(Towers().size(), 7);
  EXPECT_EQ(Tower(2)->maxHp, 100'000);
  // Brings the total to 2,407 seconds, just past the 2,400 after which the upgrade is expected to
  // be done.
  PassTime(2400 - 299);
  const NpcShip& tower = *Tower(2);
  EXPECT_EQ(tower.maxHp, 140'000);
  // The maximum rises to 140,000, but an upgrade does not heal.
  EXPECT_EQ(tower.hp, 100'000);
  EXPECT_EQ(tower.npcMinDamage, 420);
  EXPECT_EQ(tower.npcMaxDamage, 700);
  EXPECT_FLOAT_EQ(tower.npcAttackCooldown, 2.4f);
}

TEST_F(GuildIslandsTest, ATowerStaysItselfInTheShapeOfItsLevel) {
  Member& anne = Join("Anne");
  Join("Bob");
  LetAnneTakeTheIsland();
  // The shape has to bring the hit points a level 2 tower should have.
  server->Template("npc_hull")->Get<NpcShip>()->maxHp = 120'000;
  server->ForEach<GuildIslandSpawner>(
      [](GuildIslandSpawner& island) { island.towerPrefabLevel2 = "npc_hull"; });
  Hit(*Tower(2), "Bob", 30'000);
  Order(anne, GuildIslandUpgradeMessage{"5-1", 1, 2});
  PassTime(900);
  // Looked up again, because the tower now comes from another template. The old one must be gone,
  // so the count stays at 6, while damage and owner carry over.
  const NpcShip& tower = *Tower(2);
  EXPECT_EQ(Towers().size(), 6);
  EXPECT_EQ(tower.GetObject().templateName, "npc_hull");
  EXPECT_EQ(tower.hp, 70'000);
  EXPECT_EQ(tower.Get<GuildIslandTower>()->ownerTag, "AAA");
}

TEST_F(GuildIslandsTest, RepairsTowersThatAreLeftAlone) {
  Member &anne = Join("Anne"), &carl = Join("Carl");
  Join("Bob");
  LetAnneTakeTheIsland();
  for (int number : {2, 4, 6}) Hit(*Tower(number), "Bob", 35'000);
  StepFor(1);
  // Three towers were hit at once, and that makes a single warning.
  EXPECT_EQ(anne.attacks, 1);
  PassTime(45);
  const std::string pause = Order(anne, GuildIslandRepairMessage{"5-1", 1});
  // A tower must be left alone for 60 seconds, and 45 have passed. The clock also moves by itself,
  // so 14 is possible.
  EXPECT_TRUE(pause == "-You can repair this tower in 15s." ||
              pause == "-You can repair this tower in 14s.")
      << pause;
  PassTime(15);
  // Starts the wait of tower 6 anew, so repairing all reaches just towers 2 and 4, at 10,000 gold
  // each. Carl holds no rank, and repairs do not ask for one.
  Hit(*Tower(6), "Bob", 1000);
  EXPECT_EQ(Order(carl, GuildIslandRepairAllMessage{"5-1"}),
            "+Repair all started (2 towers, -20,000 gold).");
  EXPECT_EQ(Order(anne, GuildIslandRepairMessage{"5-1", 1}), "-Tower is already repairing.");
  EXPECT_EQ(Treasury(), 4'980'000);
  StepFor(10);
  Hit(*Tower(4), "Bob", 1000);
  const int hurt = Tower(4)->hp;
  StepFor(10.1);
  EXPECT_EQ(Tower(2)->hp, 100'000);
  EXPECT_EQ(Tower(4)->hp, hurt);  // the hit has ended it

  Hit(*Tower(8), "Bob", 100'000);
  PassTime(301);
  const std::string wait = Order(anne, GuildIslandBuildTowerMessage{"5-1", 7});
  // A ruin can be rebuilt after 20 minutes: 1,200 - 301 leaves 899 seconds, or 14m 59s, and the
  // cut text allows for a few seconds lost on the way.
  EXPECT_TRUE(wait.starts_with("-You have to wait 14m 5")) << wait;
  PassTime(899);
  EXPECT_EQ(Order(anne, GuildIslandBuildTowerMessage{"5-1", 7}),
            "+Rebuild started for T8 (-1,000,000 gold). Ready in 5m 00s.");
  PassTime(300);
  EXPECT_FALSE(Tower(8)->isDead);
  EXPECT_EQ(Tower(8)->hp, 100'000);
}

TEST_F(GuildIslandsTest, ReturnsWhatWasPaidForALostIsland) {
  Member& anne = Join("Anne");
  Join("Bob");
  LetAnneTakeTheIsland();
  Hit(*Tower(2), "Bob", 50'000);
  PassTime(60);
  line->next = DatabaseLine::Loss::Commit;
  anne.player->Send(GuildIslandRepairMessage{"5-1", 1});
  StepFor(0.1);
  // The island falls while Anne's repair is still unanswered, so she has paid for something her
  // guild no longer owns.
  for (NpcShip* tower : Towers()) Hit(*tower, "Bob", tower->hp);
  WaitUntil([&] { return !anne.answers.empty(); });
  EXPECT_EQ(anne.answers.back(), "-Guild state changed. Try again.");
  // The refund may arrive after the answer, so it is waited for.
  WaitUntil([&] { return Treasury() == 5'000'000; });
  WaitUntil([&] { return Read("SELECT SUM(is_repairing) FROM guild_island_towers") == 0; });
}

TEST_F(GuildIslandsTest, WaitsForItsDatabase) {
  const auto storedLevel = [&] {
    return Read("SELECT level FROM guild_island_towers WHERE island_id='5-1' AND slot=1");
  };
  StopServer();
  Sql("REPLACE INTO guild_islands VALUES ('5-1', 1, 1)");
  Sql("REPLACE INTO guild_island_towers (island_id, slot, level) VALUES ('5-1', 1, 3)");
  // Nobody can read that.
  Sql("REPLACE INTO guild_island_towers (island_id, slot, level) VALUES ('5-1', 11, -1)");
  StartServer();
  Member& anne = Join("Anne");
  StepFor(6);
  EXPECT_TRUE(Towers().empty());
  // One unreadable row holds back the whole island: no towers, and orders are put off.
  EXPECT_EQ(Order(anne, GuildIslandRepairAllMessage{"5-1"}),
            "-Guild islands are still loading. Try again soon.");
  players.clear();
  StopServer();
  // A server that could not load the island must not write a fresh one over the stored level 3.
  EXPECT_EQ(storedLevel(), 3);
  StartServer();
  // The row is mended after the start, so the towers appear only if the server tries again by
  // itself.
  Sql("UPDATE guild_island_towers SET level=1 WHERE slot=11");
  WaitForTowers();
  EXPECT_EQ(Tower(2)->maxHp, 140'000);

  // While it is away, no frame waits for it, and the last state reaches it in the end.
  Join("Bob");
  line->isCut = true;
  for (NpcShip* tower : Towers()) Hit(*tower, "Bob", tower->hp);
  for (int i = 0; i < 60; ++i) {
    const Stopwatch watch;
    Step();
    // Measures real time for one frame, with a captured island waiting to be stored.
    EXPECT_LT(watch.Milliseconds(), 200);
  }
  line->isCut = false;
  WaitUntil(
      [&] { return Read("SELECT owner_guild_id FROM guild_islands WHERE island_id='5-1'") == 2; });
  // The capture by Bob's guild has put the level back from 3 to 1, and that reaches the database
  // too.
  EXPECT_EQ(storedLevel(), 1);
}

TEST_F(GuildIslandsTest, ShowsTheirIslandsToMembersAlone) {
  Member &anne = Join("Anne"), &carl = Join("Carl"), &bob = Join("Bob");
  for (Member* member : {&anne, &carl, &bob})
    member->player->Send(GuildIslandSubscribeMessage{true});
  LetAnneTakeTheIsland();
  StepFor(1.1);
  ASSERT_FALSE(anne.snapshots.empty());
  // Refers into the vector, so it must not be used after a later step adds another snapshot.
  const GuildIslandSnapshotMessage& seen = anne.snapshots.back();
  ASSERT_EQ(seen.islands->size(), 1);
  EXPECT_EQ(seen.islands->front().towers->size(), 12);
  // Bob subscribed as well, but his guild owns nothing, so he gets no list or an empty one.
  EXPECT_TRUE(bob.snapshots.empty() || bob.snapshots.back().islands->empty());

  server->FindFirst<GuildSystem>()->SetPlayerGuildTag(3, "", 0);  // is kicked
  carl.snapshots.clear();
  // Changes a tower, so there is news that Carl would receive if he were still a member.
  Hit(*Tower(2), "Bob", 1000);
  StepFor(1.1);
  EXPECT_TRUE(carl.snapshots.empty());
  EXPECT_EQ(Order(carl, GuildIslandRepairMessage{"5-1", 1}), "-You are not in a guild.");

  for (NpcShip* tower : Towers()) Hit(*tower, "Bob", tower->hp);
  // The former owner is sent an empty list, which clears the island from the screen.
  WaitUntil([&] { return anne.snapshots.back().islands->empty(); });
  EXPECT_EQ(bob.snapshots.back().islands->size(), 1);
}

}  // namespace
