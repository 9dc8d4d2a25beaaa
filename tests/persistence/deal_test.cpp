/*
 * Tests deals, which change players' goods and other tables together or not at all, with a
 * treasury table as the other side. Settle takes what each player pays and the work to do in the
 * database, and returns at once with a text that the result callback fills later; meanwhile a test
 * can cut the line, save or log players out. ExpectAnswer keeps the server running until the text
 * is there. The server reaches the database through the line, while the checks read it directly.
 */
#include "persistence/deal.h"

#include "engine/log.h"
#include "persistence/database_line.h"
#include "persistence/saving_server.h"

namespace {
// A server at which players give gold to a common treasury.
class DealTest : public SavedPlayersTest {
 protected:
  static constexpr int start = 50'000'000;

  void SetUp() override {
    SavedPlayersTest::SetUp();
    if (IsSkipped()) return;
    DatabaseConnection(connectionString).Execute("CREATE TABLE treasury (gold BIGINT NOT NULL)");
    DatabaseConnection(connectionString).Execute("INSERT INTO treasury VALUES (0)");
    line.emplace(connectionString);
    server.emplace(line->connectionString);
  }
  void TearDown() override {
    // The server goes first, as it may still need the line while it ends.
    server.reset();
    line.reset();
    SavedPlayersTest::TearDown();
  }

  // What the player reads in the end.
  using Answer = std::shared_ptr<std::string>;
  // The callback and the test share the text, so it stays valid whichever of them ends first.
  Answer Settle(std::map<int, Goods> players, auto work) {
    const auto answer = std::make_shared<std::string>();
    server->db->Settle("Test", std::move(players), std::move(work),
                       [answer](const DealResult<>& result) {
                         *answer = result ? "Done!" : result.RefusalOr("Error!");
                       });
    return answer;
  }
  Answer Donate(int playerId, int gold) {
    // The gold leaves the purse through the map of goods; the work only has to enter it in the
    // treasury.
    return Settle({{playerId, {.gold = gold}}}, [gold](Deal& deal) {
      deal.db.Execute("UPDATE treasury SET gold = gold + @gold", {{"gold", gold}});
    });
  }
  Answer Pay(int playerId, int gold) {
    // Empty goods make the player a part of the deal without a payment. Giving to somebody who is
    // not in the map makes the deal fail.
    return Settle({{playerId, {}}}, [=](Deal& deal) {
      const Goods payment{.gold = gold};
      if (!payment.FitInto(deal.StateOf(playerId))) throw Refusal("The purse is full!");
      // Check and subtraction are one statement, so no other deal can come between them. No
      // matching row means that the treasury holds too little.
      if (!deal.db.Execute("UPDATE treasury SET gold = gold - @gold WHERE gold >= @gold",
                           {{"gold", gold}}))
        throw Refusal("The treasury is too small!");
      deal.Give(playerId, payment);
    });
  }
  void ExpectAnswer(const Answer& answer, const std::string& text) {
    server->WaitUntil([&] { return !answer->empty(); });
    EXPECT_EQ(*answer, text);
  }
  int Treasury() {
    return *DatabaseConnection(connectionString).SelectValue<int>("SELECT gold FROM treasury");
  }

  std::optional<DatabaseLine> line;
  std::optional<SavingServer> server;
};
}  // namespace

TEST_F(DealTest, FindsPlayersWhereverTheyAre) {
  auto& anne = server->LogIn(1);
  ExpectAnswer(Donate(1, 1000), "Done!");
  EXPECT_EQ(anne.gold, start - 1000);
  EXPECT_EQ(StoredGold(1), start - 1000);
  server->Load(2);
  ExpectAnswer(Pay(2, 100), "Done!");  // gone
  ExpectAnswer(Donate(2, 10), "Done!");
  // 100 received and 10 donated leave 90 more than at the start; the treasury has 1000 - 100 + 10
  // = 910.
  EXPECT_EQ(StoredGold(2), start + 90);
  EXPECT_EQ(Treasury(), 910);

  auto& bob = server->NewShip(2);
  // Loaded but not yet applied: a payment stored now would be missing from the state that the ship
  // is about to get. So the deal waits until Apply, and bob then has 90 + 200 = 290 more.
  const auto loaded = server->Load(2);
  const auto payment = Pay(2, 200);
  for (int i = 0; i < 10; ++i) server->Frame();
  EXPECT_EQ(StoredGold(2), start + 90) << "it waits for the end of the login";
  server->Apply(bob, loaded);
  ExpectAnswer(payment, "Done!");
  EXPECT_EQ(bob.gold, start + 290);

  // Two players in one deal; one leaves and comes back before he learns of it.
  const auto theft = Settle({{1, {.gold = 5000}}, {2, {}}},
                            [](Deal& deal) { deal.Give(2, {.gold = 5000, .exp = 3}); });
  // A grant, a save and a new login all happen while the deal is open. Bob must end up with 290 +
  // 5000 + 7 = 5297 above the start, whether the deal reaches the old ship, the row or the new
  // ship.
  server->db->AddPlayerRewardAsync(2, 7, 0, 0);
  server->db->SaveAllPlayerDataDirect(bob.GetObject());
  server->db->RemoveFromCache(2);
  server->world.Destroy(&bob.GetObject());
  auto& again = server->LogIn(2);
  ExpectAnswer(theft, "Done!");
  EXPECT_EQ(anne.gold, start - 6000);
  EXPECT_EQ(again.gold, start + 5297);
  EXPECT_EQ(again.exp, 3);
  server->db->FlushAllCacheToMySQL();
  EXPECT_EQ(StoredGold(1), anne.gold);
  EXPECT_EQ(StoredGold(2), again.gold);
}

TEST_F(DealTest, ARefusalChangesNothing) {
  LogCapture log;
  auto& anne = server->LogIn(1);
  ExpectAnswer(Donate(1, start + 1), "Not enough gold/pearls!");
  // A negative payment is no refusal that a player should read, but an error.
  ExpectAnswer(Donate(1, -5), "Error!");
  ExpectAnswer(Pay(1, 5), "The treasury is too small!");
  ExpectAnswer(Donate(1, 100), "Done!");
  // 50 fits exactly up to the largest int, 51 does not. The accepted payment takes the treasury
  // from 100 to 50, which the failing deals below must leave alone.
  anne.gold = INT32_MAX - 50;
  ExpectAnswer(Pay(1, 51), "The purse is full!");
  ExpectAnswer(Pay(1, 50), "Done!");
  anne.gold = start;
  // The work changes the treasury and gives gold before it fails, so there is something to undo in
  // the database as well as in the purse.
  const auto failing = [](const char* sql) {
    return [sql](Deal& deal) {
      deal.db.Execute("UPDATE treasury SET gold = 0");
      deal.Give(1, {.gold = 1});
      if (*sql) deal.db.Execute(sql);
      deal.Give(2, {.gold = 1});  // has no part in it
    };
  };
  ExpectAnswer(Settle({{1, {.gold = 10}}}, failing("UPDATE nowhere SET gold = 1")), "Error!");
  ExpectAnswer(Settle({{1, {.gold = 10}}}, failing("")), "Error!");
  EXPECT_TRUE(log.Contains("Test skipped: "));
  EXPECT_EQ(anne.gold, start);
  EXPECT_EQ(Treasury(), 50);
  server->Load(2);
  server->db->FlushAllCacheToMySQL();
  EXPECT_EQ(StoredGold(1), start);
  EXPECT_EQ(StoredGold(2), start);
}

// While the database is away, what is paid is out of the purse, but not out of the saves.
TEST_F(DealTest, NobodyPaysTwiceAndTheShutdownWaits) {
  auto& anne = server->LogIn(1);
  line->isCut = true;
  // The purse is charged at once, before the database knows of it: start - (start - 10) = 10. That
  // is why 11 can be refused during the outage.
  const auto first = Donate(1, start - 10);
  EXPECT_EQ(anne.gold, 10);
  ExpectAnswer(Donate(1, 11), "Not enough gold/pearls!");
  const auto second = Donate(1, 4);
  const auto payment = Pay(1, 100);
  EXPECT_EQ(*first + *second, "");
  anne.gold -= 1;
  server->db->SaveAllPlayerDataDirect(anne.GetObject());
  server->db->AddPlayerRewardAsync(1, 1000, 0, 0);
  server->db->BeginShutdown();
  server->db->SaveAllPlayerData(anne.GetObject());
  // FlushAllCacheToMySQL blocks this thread until the deals are through, so another one has to
  // mend the line.
  std::thread repair([&] {
    std::this_thread::sleep_for(std::chrono::seconds(1));
    line->isCut = false;
  });
  EXPECT_EQ(server->db->FlushAllCacheToMySQL(), 0);
  repair.join();
  // 10 are left of the first donation, 4 go to the second, 100 come from the treasury, 1 was spent
  // and 1000 were granted, in all 1105.
  EXPECT_EQ(StoredGold(1), 10 - 4 + 100 - 1 + 1000);
  EXPECT_EQ(Treasury(), start - 10 + 4 - 100);
  ExpectAnswer(payment, "Done!");
  EXPECT_EQ(anne.gold, StoredGold(1));
}

TEST_F(DealTest, ACommitWithoutAnAnswerCountsOnce) {
  auto& anne = server->LogIn(1);
  int treasury = 0;
  for (const auto loss : {DatabaseLine::Loss::Commit, DatabaseLine::Loss::AnswerToCommit})
    for (const bool isSaveLost : {true, false}) {
      int runs = 0;
      // Armed here, the loss hits the save's COMMIT; armed within the work, it hits the deal's
      // own. The work arms it on its first run alone, so a repetition gets through.
      if (isSaveLost) line->next = loss;  // of the snapshot that precedes the deal
      // It may refer to locals of this pass because ExpectAnswer waits for the result before the
      // pass ends.
      const auto answer = Settle({{1, {.gold = 100}}}, [&](Deal& deal) {
        deal.db.Execute("UPDATE treasury SET gold = gold + 100");
        deal.Give(1, {.exp = 1});
        if (++runs == 1 && !isSaveLost) line->next = loss;
      });
      server->db->AddPlayerRewardAsync(1, 7, 0, 0);
      ExpectAnswer(answer, "Done!");
      // The work is repeated only if the deal's own COMMIT did not arrive. If just the answer was
      // lost, the deal is found to be done and must not run twice.
      EXPECT_EQ(runs, !isSaveLost && loss == DatabaseLine::Loss::Commit ? 2 : 1);
      EXPECT_EQ(Treasury(), treasury += 100);
      // Each pass pays 100 and brings a grant of 7, so 93 are gone per pass: 372 after the fourth.
      EXPECT_EQ(anne.gold, start - treasury / 100 * 93);
      EXPECT_EQ(anne.exp, treasury / 100);
    }
  server->db->FlushAllCacheToMySQL();
  EXPECT_EQ(StoredGold(1), anne.gold);
}

TEST_F(DealTest, AWaitingOneHoldsUpNobodyElse) {
  auto& anne = server->LogIn(1);
  auto& bob = server->LogIn(2);
  Answer donations[3];
  {
    DatabaseConnection other(connectionString);
    DatabaseTransaction slow(other);
    // The open transaction locks the treasury's row, so anne's three donations have to wait, while
    // bob's deals and a login need nothing of it. At the end of the block it is rolled back, and
    // the 7 never counts.
    other.Execute("UPDATE treasury SET gold = 7");
    for (auto& donation : donations) donation = Donate(1, 100);
    for (int i = 0; i < 20; ++i)
      ExpectAnswer(Settle({{2, {.gold = 1}}}, [](Deal&) {}), "Done!");
    server->LogIn(3);
    for (auto& donation : donations) EXPECT_EQ(*donation, "");
  }
  for (auto& donation : donations) ExpectAnswer(donation, "Done!");
  EXPECT_EQ(anne.gold, start - 300);
  EXPECT_EQ(bob.gold, start - 20);
  EXPECT_EQ(Treasury(), 300);
}

// All pay each other at once, come and go, and earn something on the way.
TEST_F(DealTest, ManyDealsAddUpToThePiece) {
  constexpr int players = 8;
  std::vector<TestShip*> ships;
  for (int id = 1; id <= players; ++id) ships.push_back(&server->LogIn(id));
  // A fixed seed gives the same gifts in each run; only the timing differs.
  Random random(5);
  int granted = 0, open = 0;
  for (int frame = 0; frame < 200; ++frame) {
    const int from = random.Int(1, players), to = random.Int(1, players), gold = random.Int(1, 999);
    if (from != to) {
      // Counts the deals without a result. A refusal reports back too, so the count returns to
      // zero.
      ++open;
      server->db->Settle(
          "Gift", {{from, {.gold = gold}}, {to, {}}},
          [=](Deal& deal) {
            // The refused fifth of the amounts has to find its way back into the purse of the
            // giver.
            if (gold % 5 == 0) throw Refusal("No");
            deal.Give(to, {.gold = gold});
          },
          [&](const DealResult<>&) { --open; });
    }
    server->db->AddPlayerRewardAsync(to, 3, 0, 0);
    granted += 3;
    auto*& ship = ships[size_t(from - 1)];
    if (frame % 4 == 0) server->db->SaveAllPlayerDataDirect(ship->GetObject());
    // The player leaves and returns at once, with deals possibly still open. As ship refers to the
    // entry in the list, later frames use the new ship.
    if (frame % 20 == 0) {
      server->db->SaveAllPlayerDataDirect(ship->GetObject());
      server->db->RemoveFromCache(from);
      server->world.Destroy(&ship->GetObject());
      ship = &server->LogIn(from);
    }
    server->Frame();
  }
  server->WaitUntil([&] { return open == 0; });
  for (auto* ship : ships) server->db->SaveAllPlayerDataDirect(ship->GetObject());
  server->db->FlushAllCacheToMySQL();
  int64_t sum = 0;
  for (int id = 1; id <= players; ++id) {
    EXPECT_EQ(StoredGold(id), ships[size_t(id - 1)]->gold);
    sum += StoredGold(id);
  }
  // Gifts only move gold, so the total grows by the grants alone: 200 frames with 3 each make 600.
  EXPECT_EQ(sum, int64_t(players) * start + granted);
}
