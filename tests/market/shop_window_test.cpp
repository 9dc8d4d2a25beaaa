/*
 * Drives the shop window as a player would, by its buttons, toggles and input fields, and checks
 * what the cards show against what the server answers. The fixture enters the world, makes the
 * server ship rich, waits until the client knows it and opens the shop; from then on the answers
 * are collected in a list. Tests step the harbour after a press when they need the server's reply,
 * and look at once when the window itself should have reacted.
 */
#include "client/harbour.h"
#include "engine/clock.h"
#include "engine/ui/scroll_view.h"
#include "market/market_ui.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

namespace {

// A rich player in front of the open shop.
class ShopWindowTest : public testing::Test {
 protected:
  explicit ShopWindowTest(bool hasScene = true) {
    // The canvas has to be gone before the world is entered, so that the client starts without a
    // shop in its scene.
    if (!hasScene) harbour.player.Destroy(&harbour.Element("ShopCanvas"));
    harbour.EnterWorld();
    {
      WorldScope scope(harbour.server);
      ship = harbour.client->Player()->GetObject();
      ship->Get<ShipRouteMove>()->SetPlayerInfo("Anne", 7);
      ship->Get<PlayerCurrency>()->gold = 50'000'000;
      ship->Get<PlayerCurrency>()->pearls = 50'000'000;
    }
    harbour.StepFor(0.5);
    harbour.Element("Marketi").Get<Button>()->Click();
    harbour.StepFor(0.1);
    LocalPlayer()->Get<MarketUI>()->answered.Add(
        *LocalPlayer(), [this](const std::string& message, bool) { answers.push_back(message); });
  }

  void OpenAnew() {
    // The first click closes the open shop and the second opens it, which makes the window choose
    // its cards again.
    for (int i = 0; i < 2; ++i) harbour.Element("Marketi").Get<Button>()->Click();
    harbour.StepFor(0.1);
  }
  std::vector<Object*> ShownCards() {
    std::vector<Object*> cards;
    for (Object* row : harbour.Element("ShopRoot").FindBelow("Content")->Children())
      for (Object* card : row->Children())
        if (card->name == "Card" && card->IsActive()) cards.push_back(card);
    return cards;
  }
  static void Press(Object& card, const char* button) {
    card.FindBelow(button)->Get<Button>()->Click();
  }

  void ExpectEveryCardToSellWhatItShows() {
    for (Object* card : ShownCards()) {
      const std::string name = card->FindBelow("Name")->Get<Text>()->GetText();
      answers.clear();
      Press(*card, "BuyBtn");
      // The second press comes in the same moment and must be swallowed: one answer is expected
      // below, not two.
      Press(*card, "BuyBtn");
      // Longer than the 1.5 seconds between two sales, so that the next card isn't refused for
      // coming too early.
      harbour.StepFor(1.6);
      ASSERT_EQ(answers.size(), 1) << name;
      EXPECT_TRUE(answers[0].starts_with("Bought") && answers[0].find(name) != std::string::npos)
          << name << ": " << answers[0];
    }
  }

  Harbour harbour;
  Ref<Object> ship;
  std::vector<std::string> answers;
};

TEST_F(ShopWindowTest, EveryCardSellsWhatItShows) {
  EXPECT_EQ(ShownCards().size(), 30);
  ExpectEveryCardToSellWhatItShows();
  // What is owned for good is gone when the shop is opened anew, and so are its sections.
  OpenAnew();
  // Six of the 30 cards were for things that are owned once and for good.
  EXPECT_EQ(ShownCards().size(), 24);
  EXPECT_FALSE(harbour.IsShown("Label_ELITE SHIPS"));
  EXPECT_FALSE(harbour.IsShown("Filter_6"));

  auto& list = *harbour.Element("ShopRoot").GetBelow<ScrollView>();
  // The button turns the filters on with the first click and off with the second. The list is
  // moved away from its start beforehand, so that its return to 1 is seen both times.
  for (const bool areAllOn : {true, false}) {
    list.SetPosition(0);
    harbour.Element("ResetFilter").Get<Button>()->Click();
    harbour.StepFor(0.1);
    EXPECT_EQ(harbour.Element("Filter_2").Get<Toggle>()->IsOn(), areAllOn);
    EXPECT_EQ(list.Position(), 1);
  }
}

TEST_F(ShopWindowTest, NothingMovesUnderThePointerAfterAPurchase) {
  harbour.Element("Filter_6").Get<Toggle>()->SetOn(true);
  harbour.StepFor(0.1);
  size_t bought = 0;
  for (Object* card : ShownCards()) {
    // The place is taken before the purchase and used for both clicks. If the cards closed up
    // after a sale, the second click would hit a neighbour and buy it, and two answers would come
    // instead of one.
    const Vec2 button = card->FindBelow("BuyBtn")->Get<RectTransform>()->ScreenBounds().Center();
    for (int i = 0; i < 2; ++i) {
      Input::Get().Click(button);
      harbour.StepFor(1.6);
    }
    EXPECT_EQ(answers.size(), ++bought);
  }
  OpenAnew();
  EXPECT_FALSE(harbour.IsShown("Label_BOOSTERS"));
}

TEST_F(ShopWindowTest, ANewShipComesWithAdvice) {
  LocalPlayer()->Get<MarketUI>()->CmdBuyElite(1);
  harbour.StepFor(1);
  std::string lines;
  // A line break is put after the text of a line, so the advice below has to stand at the end of
  // its line.
  for (Object* line : harbour.Element("RewardNotifContainer").Children())
    lines += line->Get<Text>()->GetText() + '\n';
  for (const char* advice : {"Repair her.\n", "Choose her looks in the depot.\n"})
    EXPECT_NE(lines.find(advice), lines.npos) << lines;
}

struct WithoutShopInScene : ShopWindowTest {
  WithoutShopInScene() : ShopWindowTest(false) {}
};

// One card fewer than with the scene, and the ship isn't owned either, so it wasn't sold under
// another name. The auctions have no button here, while the vouchers keep theirs.
TEST_F(WithoutShopInScene, AllIsSoldButTheFirstEliteShip) {
  EXPECT_EQ(ShownCards().size(), 29);
  ExpectEveryCardToSellWhatItShows();
  EXPECT_FALSE(ship->Get<PlayerElite>()->OwnsElite(1));
  EXPECT_FALSE(harbour.IsShown("BidMarketBtn"));
  EXPECT_TRUE(harbour.IsShown("VoucherBtn"));
}

TEST_F(ShopWindowTest, TypedAmountsAreWholeNumbersUpToFiveDigits) {
  Object& card = *ShownCards()[0];
  auto& amount = *card.FindBelow("QtyInput")->Get<InputField>();
  const struct {
    const char *typed, *kept;
  } cases[] = {{"-5", "5"}, {"", "0"}, {"123456", "12345"}, {"7", "7"}};
  // Typing drops the minus sign and stops after five digits, and a field that is left empty
  // becomes 0. The last row leaves 7 in the field, which the plus button below turns into 8.
  for (auto& c : cases) {
    amount.SetText("");
    amount.Focus();
    amount.Type(c.typed);
    amount.EndEdit();
    EXPECT_EQ(amount.GetText(), c.kept) << c.typed;
  }
  Press(card, "PlusBtn");
  EXPECT_EQ(amount.GetText(), "8");
  amount.SetText("2");
  Press(card, "BuyBtn");
  harbour.StepFor(0.2);
  EXPECT_EQ(harbour.TextOf("Amt"), "Owned: x2 (Active: 0/25)");
}

TEST_F(ShopWindowTest, MoreSailsThanAShipCarriesAreRefusedAtOnce) {
  harbour.Element("Filter_2").Get<Toggle>()->SetOn(true);
  Object& card = *ShownCards()[0];
  card.FindBelow("QtyInput")->Get<InputField>()->SetText("4");
  Press(card, "BuyBtn");
  // No step lies between the press and this check, so the refusal comes from the window. The
  // server gives no answer to an order for four sails.
  EXPECT_EQ(harbour.TextOf("StatusBar"), "Max 3 sails equipped! Store extras first.");
}

TEST_F(ShopWindowTest, PricesFollowTheDiscounts) {
  ship->Get<PlayerInventory>()->premiumUntilUnix = UtcSeconds() + 1000;
  harbour.StepFor(0.1);
  // The number of islands is set in the client's copy, and just the player's world is stepped
  // afterwards, so the price shows what the window computes by itself. The two discounts multiply:
  // 0.9 * 0.91 = 0.819, which is 18.1% off.
  LocalPlayer()->Get<MarketUI>()->cachedMarketDiscountIslands = 3;
  harbour.player.Step(0.01);
  const std::string price = ShownCards()[1]->FindBelow("Price")->Get<Text>()->GetText();
  EXPECT_TRUE(price.starts_with("6,142") && price.find("(-18.1%)") != price.npos) << price;
}

TEST_F(ShopWindowTest, FiltersChooseSections) {
  const auto press = [&](const char* name) { harbour.Element(name).Get<Toggle>()->SetOn(true); };
  press("Filter_2");
  EXPECT_EQ(ShownCards().size(), 2);
  EXPECT_TRUE(harbour.IsShown("Label_SAILS"));
  harbour.Element("ResetFilter").Get<Button>()->Click();
  EXPECT_EQ(ShownCards().size(), 30);
  harbour.Element("ResetFilter").Get<Button>()->Click();
  EXPECT_FALSE(harbour.Element("Filter_2").Get<Toggle>()->IsOn());
  // With no filter on, the shop shows as much as with the whole set on.
  EXPECT_EQ(ShownCards().size(), 30);
}

TEST_F(ShopWindowTest, BidsAreWholeNumbers) {
  harbour.Element("BidMarketBtn").Get<Button>()->Click();
  LocalPlayer()->Get<MarketUI>()->auctionsTold({.roundEndUnix = UtcSeconds() + 3725,
                                                .itemIds = {"bid_harpoon"},
                                                .displayNames = {"Steel Harpoon"},
                                                .rewardQty = {50},
                                                .highestBids = {7},
                                                .highestNames = {"Gunner"}});
  harbour.StepFor(0.1);
  const auto& rows = harbour.Element("BidMarketPanel").FindBelow("Content")->Children();
  // The list also holds rows that aren't in use, so the first active one is searched for.
  Object& row = **std::ranges::find_if(rows, &Object::IsActive);
  EXPECT_EQ(row.FindBelow("Highest")->Get<Text>()->GetText(),
            Concat("Highest bidder: ", AsWritten("Gunner")));
  // 3725 seconds are 01:02:05. The last digit is left open because time passes before the text is
  // read.
  EXPECT_TRUE(harbour.TextOf("Countdown").starts_with("Next auction closes in: 01:02:0"));
  const struct {
    const char *typed, *kept;
  } cases[] = {{" 1500 ", ""}, {"1,500", "1,500"}, {"ten", "ten"}, {"0", "0"}, {"-5", "-5"}};
  // A bid that is accepted empties the field and gets one answer from the server. Blanks around
  // the number are allowed. What isn't a positive whole number stays in the field for the player
  // to correct, and nothing is answered.
  for (auto& c : cases) {
    answers.clear();
    auto& amount = *row.FindBelow("BidInput")->Get<InputField>();
    amount.SetText(c.typed);
    Press(row, "BidBtn");
    harbour.StepFor(0.2);
    EXPECT_EQ(amount.GetText(), c.kept);
    EXPECT_EQ(answers.size(), *c.kept ? 0 : 1) << c.typed;
  }
}

}  // namespace
