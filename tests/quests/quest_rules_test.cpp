/*
 * Plays quests the way a client would, with a real database behind the server. A test moves the
 * ship to a giver, sends an order from the client's world and reads the state on the server: 0 not
 * taken, 1 under way, 2 ready to claim, 3 rewarded. A reward passes through the database first, so
 * the tests wait for state 3 before they look at what it brought. Orders need a pause between
 * them, which the helper Order keeps.
 */
#include "engine/clock.h"
#include "engine/text.h"
#include "persistence/player_load.h"
#include "persistence/player_save.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "player/player_session.h"
#include "quests/quest_giver.h"
#include "quests/quest_manager.h"

namespace {
// Gives each test a session of its own and the orders to play with. `quests` points into the
// session and is valid only as long as that lives.
class QuestRules : public StoredPlayerTest {
 protected:
  void SetUp() override {
    StoredPlayerTest::SetUp();
    // The base class skips the test when it cannot run. A session made anyway would need the
    // tables that were not set up.
    if (IsSkipped()) return;
    session.emplace();
    quests = &session->Part<QuestManager>();
  }
  void TearDown() override {
    // The session saves the player as it ends, so it has to go before the base class cleans up.
    session.reset();
    StoredPlayerTest::TearDown();
  }

  // As the player's client sends it.
  void Send(Command<int> QuestManager::*command, int quest) {
    WorldScope scope(session->client);
    (session->sea.OwnShip(session->client).Get<QuestManager>()->*command)(quest);
  }
  // Waits until the next order is allowed.
  void Order(Command<int> QuestManager::*command, int quest) {
    Send(command, quest);
    session->sea.StepFor(0.8);
  }
  // Sails there, sends the order and returns the state afterwards. A refused order shows as an
  // unchanged state, not as an error.
  int Accept(int quest, const std::string& mapId, float distance = 3) {
    SendToGiver(session->ship, mapId, distance);
    Order(&QuestManager::CmdAcceptQuest, quest);
    return quests->GetQuestState(quest);
  }
  int Claim(int quest, const std::string& mapId) {
    SendToGiver(session->ship, mapId);
    Order(&QuestManager::CmdClaimReward, quest);
    return quests->GetQuestState(quest);
  }
  // The database works in real time, so each step of the sea comes with a millisecond of sleep.
  // After 5000 rounds it gives up without a failure, so the caller has to check the state.
  void AwaitReward(int quest) {
    for (int i = 0; i < 5000 && quests->GetQuestState(quest) != 3; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      session->sea.Step();
    }
  }
  // Replaces the player's progress as loading does; the level is set along with it.
  void SetStates(std::vector<QuestSaveData> states, int level = 1) {
    PlayerState progress;
    progress.playerLevel = level;
    progress.questData = std::move(states);
    quests->Apply(progress);
  }

  std::optional<PlayerSession> session;
  QuestManager* quests = nullptr;
};
}  // namespace

TEST_F(QuestRules, TheFirstQuestPaysOnlyAtItsEndAndAtOnceWithTheClaim) {
  EXPECT_EQ(Accept(0, "1-1"), 1);
  quests->OnNpcKilled("orcas");
  // Together with the line above these are seven kills, but the count stops at the five needed.
  for (int i = 0; i < 6; ++i) quests->OnNpcKilled("Orcas");
  EXPECT_EQ(quests->GetQuestKills(0), 5);
  // This is the right captain, but the glitter is still missing, so the quest stays under way.
  EXPECT_EQ(Claim(0, "1-2"), 1);
  for (int i = 0; i < 3; ++i) quests->OnGlitterCollected();
  EXPECT_EQ(quests->GetQuestState(0), 2);
  EXPECT_EQ(Claim(0, "1-1"), 2) << "the other captain pays";

  // Whoever looks into the database while the claim is on its way sees both or neither.
  DatabaseConnection db(connectionString);
  SendToGiver(session->ship, "1-2");
  // Sent without the usual pause, because the loop below has to watch the moments right after the
  // order.
  Send(&QuestManager::CmdClaimReward, 0);
  bool isRewarded = false;
  for (int i = 0; i < 1000 && !isRewarded; ++i) {
    session->sea.Step();
    // One transaction around the reads makes them show one state of the database. Without it the
    // reward could be saved between two queries and look like half a reward.
    DatabaseTransaction whole(db);
    const PlayerState row = ReadPlayer(db, PlayerSession::playerId);
    // Once the quest is stored as rewarded, the 10'000 gold, the 1000 experience and the
    // ammunition must be there as well, and before that none of them.
    isRewarded = !row.questData.empty() && row.questData[0].state == 3;
    ASSERT_EQ(row.gold, isRewarded ? 50'010'000 : 50'000'000);
    ASSERT_EQ(row.exp, isRewarded ? 1000 : 0);
    ASSERT_EQ(row.ammoItems.size(), isRewarded ? 1 : 0);
  }
  // The database may have the reward before the server's own state does.
  AwaitReward(0);
  EXPECT_EQ(session->Part<PlayerCurrency>().gold, 50'010'000);
  EXPECT_EQ(session->Part<PlayerInventory>().GetAmmoCount("ammo_flares"), 5000);
  EXPECT_EQ(Claim(0, "1-2"), 3);
  EXPECT_EQ(session->Part<PlayerCurrency>().gold, 50'010'000) << "once";
}

TEST_F(QuestRules, ForgedOrdersChangeNothing) {
  // At 4.1 the ship is too far away, while the 3 used elsewhere is near enough.
  EXPECT_EQ(Accept(0, "1-1", 4.1f), 0);
  EXPECT_EQ(Accept(0, "1-2"), 0);
  EXPECT_EQ(Accept(1, "1-2"), 0) << "out of order";
  EXPECT_EQ(Accept(5, "1-1"), 0);
  // Indices just outside the table, on either side, must do no harm; there is no state to compare.
  for (int quest : {-1, quests->QuestCount()}) Accept(quest, "1-1");

  SendToGiver(session->ship, "1-1");
  // There is nothing to abandon, but the order still starts the pause. The one sent 0.7 seconds
  // later is therefore dropped, and the same order succeeds after a full pause.
  Send(&QuestManager::CmdAbandonQuest, 0);
  session->sea.StepFor(0.7);
  Order(&QuestManager::CmdAcceptQuest, 0);
  EXPECT_EQ(quests->GetQuestState(0), 0);
  EXPECT_EQ(Accept(0, "1-1"), 1);
  Order(&QuestManager::CmdAbandonQuest, 0);
  EXPECT_EQ(quests->GetQuestState(0), 0);
}

TEST_F(QuestRules, TrialsLeadToTheLastLevel) {
  auto& purse = session->Part<PlayerCurrency>();
  std::string answer;
  for (int i = 0; i < quests->QuestCount(); ++i) {
    const QuestData& quest = quests->Quests()[i];
    // The daily quests stand at the end of the table, so the first one ends the climb.
    if (quest.isDailyQuest) break;
    SCOPED_TRACE(quest.questId);
    if (quest.isTrial) {
      // One point short, the trial is not offered and the reason names both numbers. With exactly
      // the required amount it can be taken.
      purse.exp = quest.requiredExp - 1;
      EXPECT_FALSE(quests->TryGetQuestChoiceForMap(quest.takeMapId));
      const auto number = [](int value) { return AsWritten(std::to_string(value)); };
      EXPECT_EQ(quests->GetQuestLockReason(i),
                Concat("Need ", number(quest.requiredExp),
                       " EXP. (Current: ", number(quest.requiredExp - 1), ")"));
      purse.exp = quest.requiredExp;
    }
    ASSERT_EQ(Accept(i, quest.takeMapId), 1);
    ASSERT_TRUE(
        quests->AdminAddQuestProgress(ToLower(quest.questTitle), "complete", 1 << 30, answer));
    // The result is not checked here, since the reward may still be on its way when Claim returns.
    Claim(i, quest.HandInMapId());
    AwaitReward(i);
    ASSERT_EQ(quests->GetQuestState(i), 3);
    // A trial raises the level by one and other quests leave it: the trial of level 9 leads to 10.
    EXPECT_EQ(quests->playerLevel, quest.questLevel + quest.isTrial);
  }
  EXPECT_EQ(quests->playerLevel, 10);
  EXPECT_FALSE(quests->TryGetQuestChoiceForMap("10-1"));
}

TEST_F(QuestRules, DailyQuestsCountOnTheirMapAndComeBackTheNextDay) {
  const int breaker = quests->GetQuestIndexById("daily_tropical_2");
  SetStates({{"daily_tropical_2", 1}});
  quests->OnNpcDamaged("Tropical Leviathan", 600000);
  EXPECT_EQ(quests->GetQuestDamage(breaker), 0) << "on 1-1";
  SendToGiver(session->ship, "TropicalMap");
  quests->OnNpcDamaged("PiratiTropical", 600000);
  EXPECT_EQ(quests->GetQuestDamage(breaker), 0);
  // Two hits of 600000 make 1200000, but the count stops at the 1000000 needed and the quest is
  // ready. The damage before did not count: it was done on the wrong map or to another enemy.
  for (int i = 0; i < 2; ++i) quests->OnNpcDamaged("Tropical Leviathan", 600000);
  EXPECT_EQ(quests->GetQuestDamage(breaker), 1000000);
  EXPECT_EQ(quests->GetQuestState(breaker), 2);

  const auto offered = [&] { return quests->TryGetQuestChoiceForMap("TropicalMap"); };
  Claim(breaker, "TropicalMap");
  AwaitReward(breaker);
  EXPECT_NE(offered().normalQuestIndex, breaker);
  // A day has 86400 seconds. After 86390 the quest is still closed, and 11 more bring the clock
  // one second past the reset.
  ShiftUtc(86390);
  EXPECT_EQ(Accept(breaker, "TropicalMap"), 3);
  ShiftUtc(11);
  session->sea.StepFor(0.6);
  EXPECT_EQ(Accept(breaker, "TropicalMap"), 1);
  // Undoes both shifts, 86390 + 11, for the tests that follow.
  ShiftUtc(-86401);
}

TEST_F(QuestRules, AdministratorsMoveObjectives) {
  // Gives the administrator two quests under way, the first with 2 kills, and one already
  // rewarded.
  SetStates({{"quest_1_2", 1, 2}, {"quest_1_3", 1}, {"quest_1_1", 3}});
  const struct {
    const char *quest, *objective;
    int amount;
    bool isDone;
    const char* answer;
  } cases[] = {
      {"active", " Serena ", -3, true,
       "Into Dangerous Waters [IN PROGRESS] kills1=0/6 kills2=0/0 collects=0/5 damage=0/0"},
      {"", "orcas", 9, true,
       "Heavy Waters [IN PROGRESS] kills1=0/4 kills2=3/3 collects=0/0 damage=0/0"},
      {"heavy waters", "complete", 100000, true,
       "Heavy Waters [READY TO CLAIM] kills1=4/4 kills2=3/3 collects=0/0 damage=0/0"},
      {"quest_1_2", "kill2", 1, false, "Objective not found on quest: Into Dangerous Waters"},
      {"quest_1_2", "", 0, false, "Amount must not be 0."},
      {"quest_1_1", "", 1, false, "Quest already rewarded: First Blood"},
      {"quest_1_4", "", 1, false, "Quest is not accepted/in progress: Pirate Threat"},
      {"nothing", "", 1, false,
       "Quest not found. Use quest id/title, active, or an active objective name."},
  };
  // The cases build on each other. The first takes 3 from 2 kills and stops at 0, the second fills
  // up the orcas to 3, and the third still finds those 3 when it completes the rest. The others
  // are refused, and their answers say why.
  for (const auto& c : cases) {
    std::string answer;
    EXPECT_EQ(quests->AdminAddQuestProgress(c.quest, c.objective, c.amount, answer), c.isDone);
    EXPECT_EQ(answer, c.answer);
  }
}
