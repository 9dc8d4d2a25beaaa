/*
 * Lets players bid through the market interface of their own ships and follows the gold, the
 * leading names and the prizes on the server and in the database. The clock is moved on to the
 * next full hour to end a round, and moved back after the test. The tests cover a market that
 * starts anew without its database, winners who are present, cut off or gone, and a prize that
 * falls due during a login.
 */
#include "market/bid_market_system.h"

#include "client/hud/notices.h"
#include "market/market_ui.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "server/login_test.h"

namespace {
class BidMarketTest : public GameServerTest {
 protected:
  std::string Bid(TestPlayer& player, const std::string& itemId, int gold) {
    answer.clear();
    {
      WorldScope scope(player.world);
      auto& market = *player.Ship()->Get<MarketUI>();
      // Removing the listener first keeps repeated calls from adding a second one.
      market.answered.Remove(market);
      market.answered.Add(market, [this](const std::string& text, bool) { answer = text; });
      market.CmdSubmitBidMarketBid(itemId, gold);
    }
    WaitUntil([&] { return !answer.empty(); });
    return answer;
  }
  BidMarketSnapshot Look(TestPlayer& player) {
    {
      WorldScope scope(player.world);
      auto& market = *player.Ship()->Get<MarketUI>();
      market.auctionsTold.Remove(market);
      market.auctionsTold.Add(market, [this](const BidMarketSnapshot& told) { seen = told; });
      market.CmdRequestBidMarketSnapshot();
    }
    // Waits a fixed time instead of for the event. seen isn't cleared, so if no snapshot comes the
    // former one is returned.
    StepFor(1.1);
    return seen;
  }
  void PassTheHour() {
    // The distance to the hour is kept for TearDown: at half a minute before the hour it is 30.
    // Tests that don't use it leave it at 0.
    shift = BidMarketSystem::GetNextHourUnix(UtcSeconds()) - UtcSeconds();
    ShiftUtc(shift);
  }
  void TearDown() override {
    ShiftUtc(-shift);
    GameServerTest::TearDown();
  }
  int StoredItems(const std::string& itemId, const std::string& name) {
    return DatabaseConnection(connectionString)
        .SelectValue<int>(
            "SELECT quantity FROM player_inventory JOIN accounts ON id=player_id "
            "WHERE item_id=@item AND username=@name",
            {{"item", itemId}, {"name", name}})
        .value_or(0);
  }

  static constexpr char tooLow[] = "Bid must be higher than current highest bid.";
  std::string answer;
  BidMarketSnapshot seen;
  int64_t shift = 0;
};
}  // namespace

TEST_F(BidMarketTest, TheHighestBidLeadsAndAllArePaid) {
  TestPlayer &anne = LogIn("anne"), &bob = LogIn("bob");
  EXPECT_EQ(Bid(anne, "bid_harpoon", 100), "Bid submitted: 100 gold for Steel Harpoon.");
  EXPECT_EQ(Bid(bob, "bid_harpoon", 100), tooLow);
  Bid(bob, "bid_harpoon", 101);
  Bid(anne, "bid_harpoon", 150);
  Bid(bob, "bid_harpoon", 151);
  EXPECT_EQ(Bid(bob, "bid_harpoon", 0), "Invalid bid.");
  EXPECT_EQ(Bid(bob, "bid_castle", 5), "Auction not found.");
  EXPECT_EQ(Bid(bob, "bid_elite1", 50'000'000), "Not enough gold.");
  // Every accepted bid is paid for and stays paid when someone bids more: 100 + 150 = 250 for
  // anne, 101 + 151 = 252 for bob. Refused bids cost nothing.
  EXPECT_EQ(Stored<int>("gold", "anne"), 49'999'750);
  EXPECT_EQ(Stored<int>("gold", "bob"), 49'999'748);

  // A new run of the market, while the database is away.
  server->Destroy(&server->FindFirst<BidMarketSystem>()->GetObject());
  LogCapture log;
  line->isCut = true;
  server->Create("BidMarketSystem").Add<BidMarketSystem>();
  EXPECT_EQ(Bid(anne, "bid_harpoon", 10), "Bid market unavailable.");
  line->isCut = false;
  WaitUntil([&] { return log.Contains("[BidMarket] Initialized."); });
  EXPECT_GT(Look(anne).roundEndUnix, 0);
  EXPECT_EQ(Bid(anne, "bid_harpoon", 151), tooLow);

  EXPECT_EQ(Look(anne).highestNames[5], "bob");
  EXPECT_EQ(Look(anne).itemIds.size(), 7);
  ServerShip("anne")->Get<PlayerElite>()->UnlockElite(1);
  // An elite that the player owns already is no longer offered to her.
  EXPECT_EQ(Look(anne).itemIds.size(), 6);
}

TEST_F(BidMarketTest, PrizesReachTheirWinnersWhereverTheyAre) {
  TestPlayer& carl = LogIn("carl");
  Bid(carl, "bid_rocket", 5);
  PullThePlug(carl);
  // After this time carl's ship has left the server, while bob's, cut off later, is still there
  // when the round ends. So the three prizes go to a player who is gone, one who is present and
  // one who has lost his line.
  StepFor(120);
  ASSERT_FALSE(ServerShip("carl"));
  TestPlayer& anne = LogIn("anne", {.headless = false});
  TestPlayer& bob = LogIn("bob");
  Bid(anne, "bid_harpoon", 5);
  Bid(anne, "bid_elite1", 5);
  Bid(bob, "bid_flares", 5);
  ServerShip("bob")->Get<PlayerInventory>()->AddAmmo("ammo_flares", 7);
  PullThePlug(bob);
  ASSERT_TRUE(ServerShip("bob"));
  TakeNotices(anne.world);

  PassTheHour();
  std::string news;
  WaitUntil([&] {
    // Notices are gathered over many steps, as the awaited ones needn't come together.
    news += TakeNotices(anne.world);
    return news.find("anne has won Elite 1 x1 in Bid Market.") != news.npos &&
           StoredItems("rocket_basic", "carl") == 5;
  });
  EXPECT_NE(news.find("You have received 50 steel harpoons because you won a bid in Bid Market."),
            news.npos);
  EXPECT_EQ(ServerShip("anne")->Get<PlayerInventory>()->GetHarpoonCount("harpoon_steel"), 50);
  EXPECT_TRUE(ServerShip("anne")->Get<PlayerElite>()->OwnsElite(1));
  // The prize of 5,000 is added to the 7 he had.
  WaitUntil([&] { return StoredItems("ammo_flares", "bob") == 5007; });
  EXPECT_EQ(Look(anne).highestNames, std::vector<std::string>(6));
  // The new round starts from nothing, so a single coin leads.
  EXPECT_EQ(Bid(anne, "bid_flares", 1), "Bid submitted: 1 gold for Flares Ammunition.");
}

TEST_F(BidMarketTest, APrizeComesOnceToWhoeverIsLoggingIn) {
  Bid(LogIn("dora"), "bid_harpoon", 5);
  PullThePlug(players.front());
  StepFor(120);
  ASSERT_FALSE(ServerShip("dora"));
  // LogIn() would finish the login first. Here it is still under way when the hour passes.
  TestPlayer& dora = Connect();
  SendLogin(dora, "dora");
  // The database commits but its answer is lost, so the server can't tell whether the prize was
  // booked. Trying again must not pay it twice.
  line->next = DatabaseLine::Loss::AnswerToCommit;
  PassTheHour();
  WaitUntil([&] { return dora.readyCount > 0 && StoredItems("harpoon_steel", "dora") > 0; });
  // Leaves time for a second payment to show itself before the ship and the stored row are both
  // checked for exactly 50.
  StepFor(20);
  EXPECT_EQ(ServerShip("dora")->Get<PlayerInventory>()->GetHarpoonCount("harpoon_steel"), 50);
  EXPECT_EQ(StoredItems("harpoon_steel", "dora"), 50);
}
