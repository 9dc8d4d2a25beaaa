/*
 * Shows the auctions and sends the player's bids. While the page is updated it keeps asking the
 * server for a snapshot, whose answer arrives through the player's MarketUI and replaces the rows
 * and the end of the round. The countdown runs on from that end by the local clock between
 * answers.
 */
#include "market/bid_market_canvas_ui.h"

#include "engine/clock.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "market/bid_market_auction_def.h"
#include "net/net_identity.h"

static const Registered<BidMarketCanvasUI> registered;

// A little more than the server's pause between answers, so that none is missed.
static constexpr double refreshSeconds = MarketUI::SnapshotCooldown + 0.05;

void BidMarketCanvasUI::OnCreate() {
  auctions.Setup(Element(GetObject())("Content"), "Row", &Auction::itemId,
                 [this](const Element& row, const Auction& auction) { Fill(row, auction); });
}

// Looks the player up anew each time the page is enabled. Without one, market is empty, and the
// page neither asks nor bids.
void BidMarketCanvasUI::OnEnable() {
  const NetIdentity* player = LocalPlayer();
  market = player ? player->Get<MarketUI>() : nullptr;
  if (!market) return;
  // Removed first, so that enabling the page again doesn't leave two handlers for one snapshot.
  market->auctionsTold.Remove(*this);
  market->auctionsTold.Add(*this,
                           [this](const BidMarketSnapshot& snapshot) { ApplySnapshot(snapshot); });
}

void BidMarketCanvasUI::OnUpdate() {
  if (market && asking.TryBegin(refreshSeconds)) market->CmdRequestBidMarketSnapshot();
  ShowCountdown();
}

void BidMarketCanvasUI::ApplySnapshot(const BidMarketSnapshot& snapshot) {
  roundEndUnix = snapshot.roundEndUnix;
  std::vector<Auction> offered;
  // The lists run in parallel and itemIds sets the count, so the others read here must be as long.
  for (size_t i = 0; i < snapshot.itemIds.size(); ++i)
    offered.push_back({snapshot.itemIds[i], snapshot.displayNames[i], snapshot.rewardQty[i],
                       snapshot.highestNames[i]});
  auctions.Show(offered);
}

void BidMarketCanvasUI::Fill(const Element& row, const Auction& auction) {
  row("Name").Say(auction.displayName);
  row("Reward").Say(Concat("Reward: ", AsWritten(Concat("x", auction.rewardQuantity))));
  row("Highest").Say(auction.highestName.empty()
                         ? "Highest bidder: -"
                         : Concat("Highest bidder: ", AsWritten(auction.highestName)));
  const auto* def = BidMarketAuctionDef::Find(auction.itemId);
  // An auction without a definition or an item leaves the icon as it is.
  if (const Item* prize = def ? def->PrizeItem() : nullptr) {
    const Sprite picture = Sprites::Load(prize->iconSpritePath);
    row("Icon").Picture(picture).Hint([=] {
      return Tip{prize->displayName, prize->text, picture};
    });
  }
  auto& amount = *row("BidInput").Get<InputField>();
  // Copies the id, as the auction is only a reference that may be gone when the button is pressed.
  const auto bid = [this, itemId = auction.itemId, &amount] { Bid(itemId, amount); };
  row("BidBtn").Click(*this, bid);
  // A row can be filled again when its auction changes; handlers left from before would send the
  // same bid several times.
  amount.submitted.RemoveAll();
  amount.submitted.Add(*this, [bid](const std::string&) { bid(); });
}

void BidMarketCanvasUI::Bid(const std::string& itemId, InputField& amount) {
  // Text that is no number counts as 0 and is not sent. It stays in the field, which is cleared
  // only after a bid has gone out.
  const int gold = ParseNumber<int>(Trim(amount.GetText())).value_or(0);
  if (!market || gold < 1) return;
  market->CmdSubmitBidMarketBid(itemId, gold);
  amount.SetText("");
}

void BidMarketCanvasUI::ShowCountdown() {
  // Held at 0 once the round is over, until a snapshot brings the next end.
  const int64_t left = std::max<int64_t>(roundEndUnix - UtcSeconds(), 0);
  // Writes the text only when the second changes. The initial -1 is never a value of left, so the
  // first call always writes. With 3725 seconds left it reads 01:02:05.
  if (std::exchange(shownSecondsLeft, left) == left) return;
  const Element panel(GetObject());
  panel("Countdown")
      .Say(Concat(
          "Next auction closes in: ",
          AsWritten(Concat(FormatPadded(left / 3600, 2), ':', FormatPadded(left / 60 % 60, 2), ':',
                           FormatPadded(left % 60, 2))),
          " (UTC)"));
}
