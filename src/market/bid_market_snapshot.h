#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "net/record.h"

// The auctions as a player is told of them: an entry of each list for every auction.
struct BidMarketSnapshot {
  int64_t roundEndUnix = 0;
  std::vector<std::string> itemIds, displayNames;
  std::vector<int> rewardQty, highestBids;  // a bid of 0: there is none
  std::vector<std::string> highestNames;
};
