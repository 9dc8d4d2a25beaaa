/*
 * Writes vouchers straight into the database, lets logged in players redeem them and compares the
 * notice, the goods and the number of recorded claims. Redeem issues the command in the player's
 * own world, and Answer waits there for the notices that come back. The answers depend on the
 * database, so the tests wait for them rather than count steps.
 */
#include "client/hud/notices.h"
#include "market/market_ui.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "server/login_test.h"

namespace {
class VoucherTest : public GameServerTest {
 protected:
  void Issue(const std::string& voucher, const std::string& rewards) {
    DatabaseConnection db(connectionString);
    db.Execute(
        "INSERT INTO voucher_codes (code, title, starts_at_unix, expires_at_unix, max_claims, "
        "enabled) VALUES " +
        voucher);
    if (!rewards.empty()) db.Execute("INSERT INTO voucher_rewards VALUES " + rewards);
  }
  void Redeem(TestPlayer& player, const std::string& code) {
    WorldScope scope(player.world);
    player.Ship()->Get<MarketUI>()->CmdRedeemVoucher(code);
  }
  std::string Answer(TestPlayer& player) {
    std::string answer;
    // Taking the notices also removes them, so what was taken has to be collected across the
    // rounds of waiting.
    WaitUntil([&] { return !(answer += TakeNotices(player.world)).empty(); });
    return answer;
  }
  int CountClaims(const std::string& code) {
    return *DatabaseConnection(connectionString)
                .SelectValue<int>("SELECT COUNT(*) FROM voucher_claims WHERE code=@code",
                                  {{"code", code}});
  }
};
}  // namespace

TEST_F(VoucherTest, GoesToWhoeverComesFirst) {
  TestPlayer& anne = LogIn("anne", {.headless = false});
  TestPlayer& bob = LogIn("bob", {.headless = false});
  // Two zeros stand for no start and no end, and the limit is one claim. The players type the code
  // in lower case with blanks around it, which still finds SPRING.
  Issue("('SPRING', 'Spring', 0, 0, 1, 1)",
        "('SPRING', 'gold', '', 5000), ('SPRING', 'ammo', 'ammo_explosive', 500)");
  Redeem(anne, " spring ");
  Redeem(bob, " spring ");
  std::string answers[] = {Answer(anne), Answer(bob)};
  const bool isAnneFirst = answers[0].starts_with("Bought");
  // Which of the two requests the database serves first is open, so the answers are sorted before
  // they are compared.
  if (!isAnneFirst) std::swap(answers[0], answers[1]);
  EXPECT_EQ(answers[0], "Bought Spring rewards: 500 ammo_explosive, 5,000 gold");
  EXPECT_EQ(answers[1], "Voucher code claim limit reached.");
  EXPECT_EQ(CountClaims("SPRING"), 1);
  for (const char* name : {"anne", "bob"}) {
    // For anne this is isAnneFirst itself, and for bob its opposite, so exactly one of them is
    // expected to be richer.
    const bool isFirst = (name == std::string("anne")) == isAnneFirst;
    EXPECT_EQ(ServerShip(name)->Get<PlayerCurrency>()->gold, 50'000'000 + 5000 * isFirst);
    EXPECT_EQ(ServerShip(name)->Get<PlayerInventory>()->GetAmmoCount("ammo_explosive"),
              500 * isFirst);
    EXPECT_EQ(Stored<int>("gold", name), 50'000'000 + 5000 * isFirst);
  }
}

TEST_F(VoucherTest, OnlyValidCodesGiveWhatTheyPromise) {
  TestPlayer& anne = LogIn("anne", {.headless = false});
  const std::string now = std::to_string(UtcSeconds());
  // Two claims are allowed, so that the second try fails because of the player's own claim and not
  // because of the limit. The reward with amount 0 isn't given, and the type " Pirate" is
  // understood despite its blank and capital letter.
  Issue("('ALL', '', 1, " + now + " + 1000, 2, 1)",
        "('ALL', 'cannon', 'cannon_30pound', 1), ('ALL', ' Pirate', 'pirate_pearls', 3), "
        "('ALL', 'premium_days', '', 30), ('ALL', 'rocket', 'rocket_elmo', 4), "
        "('ALL', 'sail', 'sail_small', 0), ('ALL', 'sail', 'sail_big', 1)");
  Issue("('GONE', '', 0, " + now + " - 1, 0, 1)", "('GONE', 'gold', '', 1)");
  Issue("('EARLY', '', " + now + " + 1000, 0, 0, 1)", "('EARLY', 'gold', '', 1)");
  Issue("('OFF', '', 0, 0, 0, 0)", "('OFF', 'gold', '', 1)");
  Issue("('EMPTY', '', 0, 0, 0, 1)", "('EMPTY', 'gold', '', 0)");
  Issue("('ODD', '', 0, 0, 0, 1)", "('ODD', 'castle', '', 1)");
  const auto& bag = *ServerShip("anne")->Get<PlayerInventory>();
  const int64_t premium = bag.premiumUntilUnix;

  constexpr char invalid[] = "The voucher code you entered does not exist or has expired.";
  // The rows run in order, since the second needs the claim of the first. Both spellings count the
  // same single claim, so the comparison in the database ignores case. The answer lists four
  // rewards and sums up the rest as "more".
  const struct {
    const char *code, *answer;
    int claims;
  } cases[] = {
      {"all",
       "Bought Voucher rewards: 3 pirate_pearls, 1 cannon_30pound, 30 premium_days, "
       "4 rocket_elmo, more",
       1},
      {"ALL", "You have already claimed this voucher. You cannot claim it again.", 1},
      {"GONE", invalid, 0},
      {"EARLY", invalid, 0},
      {"OFF", invalid, 0},
      {"NONE", invalid, 0},
      {"EMPTY", "Voucher code has no rewards.", 0},
      {"ODD", "Voucher reward could not be applied.", 1},
      {" \t", "Enter a voucher code.", 0},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.code);
    // Outlasts the pause between two tries. The try after the loop comes without this wait and is
    // turned away.
    StepFor(2.6);
    TakeNotices(anne.world);
    Redeem(anne, c.code);
    EXPECT_EQ(Answer(anne), c.answer);
    EXPECT_EQ(CountClaims(c.code), c.claims);
  }
  Redeem(anne, "ALL");
  EXPECT_EQ(Answer(anne), "Please wait before trying another voucher code.");
  EXPECT_EQ(bag.storageItems.Items(), (std::vector<InventoryItemData>{{"cannon_30pound", 1}}));
  EXPECT_EQ(bag.storagePiratesLevel2, 3);
  EXPECT_EQ(bag.GetRocketCount("rocket_elmo"), 4);
  // 30 days of 86,400 seconds.
  EXPECT_EQ(bag.premiumUntilUnix, premium + 2'592'000);
}
