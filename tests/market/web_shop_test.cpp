/*
 * Puts paid rewards into the database as the web shop leaves them and waits for the running server
 * to hand them out. Rewards that can't be delivered are mixed in, and they must neither vanish nor
 * delay the others. Waiting counts the rows that remain open for whichever player, and the notices
 * count the deliveries that the client heard of.
 */
#include <gtest/gtest.h>

#include "market/web_shop.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "protocol/notice_messages.h"
#include "server/login_test.h"

namespace {
class WebShopTest : public GameServerTest {
 protected:
  void Sell(int playerId, const std::string& type, int amount, int times = 1) {
    for (int i = 0; i < times; ++i)
      DatabaseConnection(connectionString)
          .Execute(
              "INSERT INTO pending_rewards (player_id, sku, reward_type, reward_amount, "
              "source_invoice_id) VALUES (@player, 'sku', @type, @amount, 'invoice')",
              {{"player", playerId}, {"type", type}, {"amount", amount}});
  }
  int64_t Waiting() {
    return *DatabaseConnection(connectionString)
                .SelectValue<int64_t>("SELECT COUNT(*) FROM pending_rewards WHERE consumed=0");
  }
};
}  // namespace

TEST_F(WebShopTest, WhatWasBoughtArrivesOnceAndHoldsUpNobody) {
  TestPlayer& anne = LogIn("anne");
  const int id = ServerShip("anne")->playerId;
  auto* inventory = ServerShip("anne")->Get<PlayerInventory>();
  const int64_t premium = inventory->premiumUntilUnix;
  const int pearls = ServerShip("anne")->Get<PlayerCurrency>()->pearls;
  int notices = 0;
  {
    WorldScope client(anne.world);
    NetClient::Current().Handle<WebShopRewardMessage>([&](auto&) { ++notices; });
  }

  // The rows that can't be delivered come first and in large numbers, so that a server which keeps
  // fetching the oldest ones would never reach those behind them.
  Sell(id + 1, "pearls", 10, 300);  // of somebody who never comes
  Sell(id, "parrots", 1, 201);
  Sell(id, "pearls", -5);
  Sell(id, "pearls", 10, 250);
  Sell(id, "flares", 500);
  Sell(id, "premium_days", 30);
  StepFor(5.1);
  WaitUntil([&] { return Waiting() == 300 + 201 + 1; });
  // 250 times pearls, once flares and once premium days.
  WaitUntil([&] { return notices == 252; });
  EXPECT_EQ(ServerShip("anne")->Get<PlayerCurrency>()->pearls, pearls + 2500);
  EXPECT_EQ(inventory->GetAmmoCount("ammo_flares"), 500);
  EXPECT_NEAR(double(inventory->premiumUntilUnix - premium), 30 * 86400, 1);
  EXPECT_EQ(Stored<int>("pearls", "anne"), pearls + 2500) << "a killed server keeps them";

  // The commit takes place but its answer is lost, so the server can't tell whether the rewards
  // were booked. The 11 seconds further down leave time for a second delivery, which would show as
  // more than 3 extra pearls.
  line->next = DatabaseLine::Loss::AnswerToCommit;
  Sell(id, "pearls", 1, 3);
  StepFor(5.1);
  WaitUntil([&] { return notices == 255; });
  StepFor(11);
  EXPECT_EQ(ServerShip("anne")->Get<PlayerCurrency>()->pearls, pearls + 2503);

  auto* purse = ServerShip("anne")->Get<PlayerCurrency>();
  // Leaves room for exactly 5 pearls below the largest int, so 6 would overflow and 5 just fit.
  purse->Receive(0, INT32_MAX - 5 - purse->pearls, 0);  // as if they were earned
  Sell(id, "pearls", 6, 200);  // don't fit
  Sell(id, "flares", 500);
  Sell(id, "pearls", 5);
  StepFor(5.1);
  // The flares and the 5 pearls add two notices to the 255 before.
  WaitUntil([&] { return notices == 257; });
  EXPECT_EQ(inventory->GetAmmoCount("ammo_flares"), 1000);
}
