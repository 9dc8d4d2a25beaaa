/*
 * Runs the auctions on the server in rounds that end on the hour. Load brings the stored bids into
 * memory, and until that succeeds roundEndUnix is 0 and bids are refused. TryPlaceBid and Finish
 * change the database in a deal and update memory only when its answer comes. Between them stand
 * two marks of each auction: openDeals counts the deals still unanswered, and isClosing keeps new
 * bids out until the prize is settled.
 */
#include "market/bid_market_system.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "market/market_ui.h"
#include "net/net_server.h"
#include "persistence/database_manager.h"
#include "persistence/table_rows.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "world/ship_route_move.h"

static const Registered<BidMarketSystem> registered;

static constexpr char unavailable[] = "Bid market unavailable.";
static constexpr char tooLow[] = "Bid must be higher than current highest bid.";
static constexpr double secondsBetweenLoads = 5;

// Carries what was read from the database work to the callback that applies it.
struct BidMarketSystem::StoredBids {
  int64_t roundEndUnix;
  std::vector<DatabaseRow> auctions;
};

void BidMarketSystem::OnCreate() {
  // Answers to deals hold pointers and references to these entries, so they must stay in place
  // from here on.
  for (const auto& def : BidMarketAuctionDef::All()) auctions.push_back({&def});
  Load();
}

BidMarketSystem::Auction* BidMarketSystem::Find(std::string_view itemId) {
  const auto found = std::ranges::find_if(
      auctions, [&](const Auction& auction) { return auction.def->itemId == itemId; });
  return found == auctions.end() ? nullptr : &*found;
}

void BidMarketSystem::Load() {
  GetWorld().FindFirst<DatabaseManager>()->Ask(
      "Bid market cannot be read: ",
      [](DatabaseConnection& db) {
        std::vector<DatabaseParameters> rows;
        for (const auto& def : BidMarketAuctionDef::All())
          rows.push_back({{"item_id", def.itemId},
                          {"reward_type", def.rewardType},
                          {"reward_key", def.rewardKey},
                          {"reward_quantity", def.rewardQuantity}});
        // Brings the stored rewards in line with the definitions. The rows name no bid columns, so
        // that bids already stored are kept.
        Upsert(db, "bid_market_items", rows);
        // Without a stored state the end is 0, which lies in the past, so Apply begins a new
        // round.
        return StoredBids{
            db.SelectValue<int64_t>("SELECT round_end_unix FROM bid_market_state WHERE id=1")
                .value_or(0),
            db.Select("SELECT item_id, highest_bid, highest_player_id, highest_player_name FROM "
                      "bid_market_items")};
      },
      [market = Ref(*this)](const std::optional<StoredBids>& stored) {
        if (!market) return;
        // A failed read is tried again after a pause, as often as it takes.
        if (stored)
          market->Apply(*stored);
        else
          market->After(secondsBetweenLoads, [market] { market->Load(); });
      });
}

void BidMarketSystem::Apply(const StoredBids& stored) {
  for (const auto& row : stored.auctions) {
    Auction* auction = Find(row.Get<std::string>("item_id"));
    // The table may still hold an auction that is no longer defined; it is passed over.
    if (!auction) continue;
    // Below 0 is read as 0, which stands for no bid and no bidder.
    auction->highestBid = std::max(row.Get<int>("highest_bid"), 0);
    auction->highestPlayerId = std::max(row.Get<int>("highest_player_id"), 0);
    auction->highestPlayerName = row.Get<std::string>("highest_player_name");
  }
  // The bids of an hour that ended while the server was down stand for one more.
  if (UtcSeconds() < stored.roundEndUnix)
    roundEndUnix = stored.roundEndUnix;
  else
    BeginRound();
  PrintLine(Concat("[BidMarket] Initialized. Round ends at unix=", roundEndUnix));
}

// The new end counts in memory at once, whether or not storing it succeeds. The stored one matters
// at the next start, where Apply compares it with the clock.
void BidMarketSystem::BeginRound() {
  roundEndUnix = GetNextHourUnix(UtcSeconds());
  GetWorld().FindFirst<DatabaseManager>()->Ask(
      "Bid market's hour is not stored: ",
      [end = roundEndUnix](DatabaseConnection& db) {
        Upsert(db, "bid_market_state", {{"id", 1}, {"round_end_unix", end}});
      },
      [](bool) {});
}

void BidMarketSystem::OnUpdate() {
  // Does nothing before the bids are loaded, and afterwards looks at most once a second.
  if (!roundEndUnix || !ticking.TryBegin(1)) return;
  if (UtcSeconds() >= roundEndUnix) {
    // All are closed before the next round begins, so that a bid arriving now can't slip in ahead
    // of the prize.
    for (Auction& auction : auctions) auction.isClosing = true;
    BeginRound();
  }
  // A closing auction waits for its open deals, since a bid accepted just before the hour may
  // still change who leads. Finish opens a deal itself, which keeps this loop from starting it
  // twice.
  for (Auction& auction : auctions)
    if (auction.isClosing && !auction.openDeals) Finish(auction);
}

void BidMarketSystem::Finish(Auction& auction) {
  // Nobody has bid, so the auction opens again at once.
  if (auction.highestBid < 1 || auction.highestPlayerId < 1) {
    auction.isClosing = false;
    return;
  }
  ++auction.openDeals;
  // The winner is named with an empty price, as the gold was taken with the bid. Clearing the
  // stored bid and giving the prize share one deal, so neither happens without the other.
  GetWorld().FindFirst<DatabaseManager>()->Settle(
      "Auction prize", {{auction.highestPlayerId, {}}},
      [def = auction.def, winner = auction.highestPlayerId](Deal& deal) {
        deal.db.Execute(
            "UPDATE bid_market_items SET highest_bid=0, highest_player_id=0, "
            "highest_player_name='' WHERE item_id=@item",
            {{"item", def->itemId}});
        deal.Give(winner, def->Prize());
      },
      [market = Ref(*this), &auction](const DealResult<>& result) {
        if (!market) return;
        --auction.openDeals;
        auction.isClosing = false;
        if (!result) return;  // the bid stands for one more hour
        // Must come before the reset below, which wipes the winner's name and id.
        market->Announce(auction);
        auction = {auction.def};
      });
}

// Tells the news to each connected player who has a MarketUI, and the winner among them also gets
// a personal message. A winner who is offline hears nothing, but the prize doesn't depend on it.
// For the rockets the news ends in "has won Rocket x5 in Bid Market."
void BidMarketSystem::Announce(const Auction& auction) const {
  const auto& def = *auction.def;
  const std::string& name = auction.highestPlayerName;
  const std::string quantity = FormatGrouped(def.rewardQuantity);
  const std::string prize = Concat("You have received ", quantity, ' ', def.rewardName,
                                   " because you won a bid in Bid Market.");
  const std::string news = Concat(name.empty() ? "Unknown" : AsWritten(name), " has won ",
                                  def.displayName, " x", quantity, " in Bid Market.");
  NetServer::Current().ForEachConnection([&](Connection& client) {
    auto* market = client.Player() ? client.Player()->Get<MarketUI>() : nullptr;
    if (!market) return;
    if (market->Get<ShipRouteMove>()->playerId == auction.highestPlayerId)
      market->TargetBidMarketLootMessage(prize);
    market->TargetBidMarketAnnouncementMessage(news);
  });
}

// The checks against memory turn down hopeless bids without a deal; the database has the last
// word. The answer is called at once for those, otherwise when the deal is over.
void BidMarketSystem::TryPlaceBid(Object& bidder, const std::string& itemId, int gold,
                                  std::function<void(const std::string&)> answer) {
  if (!roundEndUnix) return answer(unavailable);
  Auction* auction = Find(itemId);
  if (!auction) return answer("Auction not found.");
  if (auction->isClosing) return answer(unavailable);
  // An equal bid is too low as well: against 500 the least that passes is 501.
  if (gold <= auction->highestBid) return answer(tooLow);
  if (bidder.Get<PlayerCurrency>()->gold < gold) return answer("Not enough gold.");

  // Id and name are copied now, because the deal's answer comes later and must not rely on the
  // bidder still being there.
  const int playerId = bidder.Get<ShipRouteMove>()->playerId;
  const std::string name = bidder.Get<ShipRouteMove>()->playerName;
  ++auction->openDeals;
  GetWorld().FindFirst<DatabaseManager>()->Settle(
      "Bid", {{playerId, {.gold = gold}}},
      [=](Deal& deal) {
        // Compares again with the stored bid, since memory lags behind open deals. If 600 and 700
        // both pass against 500 and 700 is stored first, the 600 changes no row; the refusal then
        // ends its deal, and its gold isn't taken.
        if (!deal.db.Execute(
                "UPDATE bid_market_items SET highest_bid=@gold, "
                "highest_player_id=@player, highest_player_name=@name "
                "WHERE item_id=@item AND highest_bid < @gold",
                {{"gold", gold}, {"player", playerId}, {"name", name}, {"item", itemId}}))
          throw Refusal(tooLow);
      },
      [=, market = Ref(*this)](const DealResult<>& result) {
        if (!market) return;
        --auction->openDeals;
        // If 600 and then 700 were stored but the answer for 700 comes first, the later one for
        // 600 must not replace it.
        if (result && gold > auction->highestBid) {  // answers may come in another order
          auction->highestBid = gold;
          auction->highestPlayerId = playerId;
          auction->highestPlayerName = name;
        }
        answer(result ? Concat("Bid submitted: ", FormatGrouped(gold), " gold for ",
                               auction->def->displayName, '.')
                      : result.RefusalOr("Server error."));
      });
}

// Made for one player: an auction is left out if its prize is an elite ship that player already
// owns. It is skipped as a whole, because the client matches the lists by position and each must
// get an entry for the same auctions.
BidMarketSnapshot BidMarketSystem::BuildSnapshot(const PlayerElite& elite) const {
  BidMarketSnapshot snapshot{.roundEndUnix = roundEndUnix};
  for (const Auction& auction : auctions) {
    const auto& def = *auction.def;
    if (std::ranges::any_of(def.Prize().elites, [&](int level) { return elite.OwnsElite(level); }))
      continue;
    snapshot.itemIds.push_back(def.itemId);
    snapshot.displayNames.push_back(def.displayName);
    snapshot.rewardQty.push_back(def.rewardQuantity);
    snapshot.highestBids.push_back(auction.highestBid);
    snapshot.highestNames.push_back(auction.highestPlayerName);
  }
  return snapshot;
}
