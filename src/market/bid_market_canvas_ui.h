#pragma once
#include <string>

#include "client/kit/rows.h"
#include "engine/cooldown.h"
#include "market/market_ui.h"

class InputField;

// The auctions, a page of the shop's window: what there is, who leads, and a field for one's own
// bid. The shop's status line answers it.
class BidMarketCanvasUI : public Component {
 public:
  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;

 private:
  struct Auction {
    std::string itemId, displayName;
    int rewardQuantity;
    std::string highestName;
    bool operator==(const Auction&) const = default;
  };
  void Fill(const Element& row, const Auction& auction);
  void Bid(const std::string& itemId, InputField& amount);
  void ApplySnapshot(const BidMarketSnapshot& snapshot);
  void ShowCountdown();

  Rows<Auction> auctions;
  Ref<MarketUI> market;  // of the player who looks
  int64_t roundEndUnix = 0, shownSecondsLeft = -1;
  Cooldown asking;
};
