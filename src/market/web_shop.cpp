/*
 * Polls the database for players in the world who have rewards waiting, and settles one deal for
 * each of them. The poll only finds player ids; Deliver reads the rows again under a lock, marks
 * them consumed and gives the goods in the same deal, then tells the player if he is online. The
 * set `served` links the steps: an id in it is left out of polls and can't start a second delivery
 * until its result has come.
 */
#include "market/web_shop.h"

#include <algorithm>

#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "protocol/notice_messages.h"
#include "world/player_connection_index.h"
#include "world/ship_identity.h"

static const Registered<WebShop> registered;

static constexpr double pollInterval = 5;
// BINARY makes the types match by exact case, as the comparisons in GoodsOf do.
static constexpr char canBeGranted[] =
    "consumed=0 AND reward_amount>0 AND BINARY reward_type IN ('pearls','flares','premium_days')";

static Goods GoodsOf(const WebShopRewardMessage& reward) {
  const int amount = reward.rewardAmount;
  if (reward.rewardType == "pearls") return {.pearls = amount};
  if (reward.rewardType == "flares")
    return {.items = {{&PlayerState::ammoItems, "ammo_flares", amount}}};
  // Whatever is neither pearls nor flares counts as premium days, so a type added to canBeGranted
  // needs its own branch above. The product is 64-bit because 24,856 days of 86,400 seconds
  // already exceed an int.
  return {.premiumSeconds = int64_t(amount) * 86400};
}

// Makes 3 and 7 into "3,7". An empty list would leave "IN ()", which is no valid SQL, so both
// callers return before that.
static std::string List(const auto& numbers) {
  std::string list;
  for (const auto number : numbers) list += (list.empty() ? "" : ",") + std::to_string(number);
  return list;
}

void WebShop::OnUpdate() {
  // The cooldown is tried only while the server is active, so an inactive one doesn't use it up.
  if (NetServer::Current().IsActive() && polls.TryBegin(pollInterval))
    ForcePollWebShopPendingRewards();
}

void WebShop::ForcePollWebShopPendingRewards() {
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database || database->IsShuttingDown()) return;
  std::vector<int> atSea;
  GetWorld().ForEach<ShipIdentity>([&](const ShipIdentity& ship) {
    if (ship.playerId > 0 && !served.contains(ship.playerId)) atSea.push_back(ship.playerId);
  });
  if (atSea.empty()) return;
  database->Ask(
      "[WebShopRewards] Pending rewards poll failed: ",
      [atSea = std::move(atSea)](DatabaseConnection& db) {
        return db.Select(Concat("SELECT DISTINCT player_id FROM pending_rewards WHERE ",
                                canBeGranted, " AND player_id IN (", List(atSea), ")"));
      },
      [shop = Ref(*this)](const std::optional<std::vector<DatabaseRow>>& customers) {
        if (!shop || !customers) return;
        for (const DatabaseRow& customer : *customers)
          shop->Deliver(customer.Get<int>("player_id"));
      });
}

void WebShop::Deliver(int playerId) {
  // Two polls may overlap and both name this player; the second finds the id already inserted and
  // stops here.
  if (!served.insert(playerId).second) return;
  GetWorld().FindFirst<DatabaseManager>()->Settle(
      "Web shop", {{playerId, {}}},
      [=](Deal& deal) {
        std::vector<WebShopRewardMessage> granted;
        std::vector<int64_t> ids;
        Goods goods;
        // Pearls that never fit would hold up what comes after them.
        const int room = INT32_MAX - deal.StateOf(playerId).pearls;
        for (const DatabaseRow& row : deal.db.Select(
                 Concat("SELECT id, sku, reward_type, reward_amount FROM pending_rewards WHERE ",
                        canBeGranted,
                        " AND player_id=@player AND (reward_type<>'pearls' OR reward_amount<=@room)"
                        " ORDER BY id LIMIT 200 FOR UPDATE"),
                 {{"player", playerId}, {"room", room}})) {
          const WebShopRewardMessage reward{row.Get<std::string>("reward_type"),
                                            row.Get<int>("reward_amount"),
                                            row.Get<std::string>("sku")};
          // The sum is tried on a copy, so a row that doesn't fit leaves the total as it was. If
          // 400 fits and 300 more doesn't, a later 200 may still be taken.
          Goods more = goods;
          more += GoodsOf(reward);
          if (!more.FitInto(deal.StateOf(playerId))) continue;
          goods = std::move(more);
          granted.push_back(reward);
          ids.push_back(row.Get<int64_t>("id"));
        }
        if (ids.empty()) return granted;
        deal.db.Execute(
            Concat("UPDATE pending_rewards SET consumed=1, consumed_at=NOW() WHERE id IN (",
                   List(ids), ")"));
        deal.Give(playerId, goods);
        return granted;
      },
      [playerId, shop = Ref(*this)](const DealResult<std::vector<WebShopRewardMessage>>& granted) {
        if (!shop) return;
        // Erased before the result is looked at: after a failed deal the id would otherwise stay,
        // and the player would be passed over by every later poll.
        shop->served.erase(playerId);
        Connection* player = PlayerConnectionIndex::GetOnlineConnectionByPlayerId(playerId);
        if (!granted || !player) return;
        for (const WebShopRewardMessage& reward : *granted) player->Send(reward);
      });
}
