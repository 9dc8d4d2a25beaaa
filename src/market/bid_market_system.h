#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "market/bid_market_auction_def.h"
#include "market/bid_market_snapshot.h"

class PlayerElite;

// The server's auctions. Whoever bids pays at once, and for good. At each full hour (UTC) the
// highest bidder of an auction gets its prize, and it begins anew.
//
// The database decides between bids, which are committed together with their payment; what is kept
// here follows it. A prize is committed together with the end of its auction. Until then, and until
// those bids are known that an earlier run of the server has left, nobody can bid.
class BidMarketSystem : public Component {
 public:
  // Says what came of it once that is stored.
  void TryPlaceBid(Object& bidder, const std::string& itemId, int gold,
                   std::function<void(const std::string&)> answer);

  // Without a ship that the player has.
  BidMarketSnapshot BuildSnapshot(const PlayerElite& elite) const;

  static int64_t GetNextHourUnix(int64_t now) { return now - now % 3600 + 3600; }

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Auction {
    const BidMarketAuctionDef* def;
    int highestBid = 0, highestPlayerId = 0;
    std::string highestPlayerName;
    int openDeals = 0;       // on their way to the database
    bool isClosing = false;  // its hour is over
  };
  struct StoredBids;

  Auction* Find(std::string_view itemId);  // or none
  void Load();
  void Apply(const StoredBids& stored);
  void BeginRound();
  void Finish(Auction& auction);
  void Announce(const Auction& auction) const;

  std::vector<Auction> auctions;
  int64_t roundEndUnix = 0;  // 0: the stored bids are not known yet
  Cooldown ticking;
};
