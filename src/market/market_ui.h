#pragma once
#include "engine/cooldown.h"
#include "engine/signal.h"
#include "market/bid_market_snapshot.h"
#include "market/item.h"
#include "market/item_catalogue.h"
#include "net/net_call.h"
#include "player/server_economy_action_guard.h"

// The market, as a player visits it: what there is to buy, the same for everybody on both sides.
// The server sells one thing after the other, at most one in 1.5 seconds, and answers with a text
// that begins with "Bought" if it did. Malformed orders get no answer.
class MarketUI : public NetComponent, public ItemCatalogue {
 public:
  static constexpr double BuyCooldown = 1.5, VoucherCooldown = 2.5, SnapshotCooldown = 1;
  static constexpr int MaxCrewEquipmentPerItem = 240;
  static constexpr const char* TooManySails = "Max 3 sails equipped! Store extras first.";

  // Orders of the shop's window: an id and how many. Ammunition is bought by the round.
  using BuyCommand = Command<std::string, int>;
  BuyCommand CmdBuyItem{this, &MarketUI::Buy<ItemKind::Cannon>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyAmmo{this, &MarketUI::Buy<ItemKind::Ammo>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuySail{this, &MarketUI::Buy<ItemKind::Sail>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyPirate{this, &MarketUI::Buy<ItemKind::Pirate>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyCrewEquip{this, &MarketUI::Buy<ItemKind::Crew>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyBooster{this, &MarketUI::Buy<ItemKind::Booster>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyEquipment{this, &MarketUI::Buy<ItemKind::Equipment>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyHarpoon{this, &MarketUI::Buy<ItemKind::Harpoon>, NetCall::OwnerAnyTime};
  BuyCommand CmdBuyRocket{this, &MarketUI::Buy<ItemKind::Rocket>, NetCall::OwnerAnyTime};
  Command<int> CmdBuyElite{this, &MarketUI::BuyElite, NetCall::OwnerAnyTime};
  Command<std::string> CmdRedeemVoucher{this, &MarketUI::RedeemVoucher, NetCall::OwnerAnyTime};
  Command<std::string, int> CmdSubmitBidMarketBid{this, &MarketUI::Bid, NetCall::OwnerAnyTime};
  Command<> CmdRequestBidMarketSnapshot{this, &MarketUI::TellAuctions};

  // On the owner's client: the answer to his order or bid, and whether he got what he wanted.
  Signal<const std::string&, bool> answered;
  Signal<const BidMarketSnapshot&> auctionsTold;
  static void ShowVoucherNotification(const std::string& message, bool isError);

  // What a price is after the discounts for this many guild islands and for premium time.
  int64_t ApplyAllDiscountsLong(int64_t baseCost, int islandBonusCount) const;
  static std::string FormatPurchaseCostPlain(int64_t gold, int64_t pearls);  // "5 gold + 7 pearls"
  Command<> CmdRequestMarketDiscount{this, &MarketUI::TellDiscount};
  int cachedMarketDiscountIslands = 0;  // 0 to 3, as last heard

  // What the auctions tell this player: what he has won, and who else has.
  ToClient<std::string> TargetBidMarketLootMessage{this, &MarketUI::ShowPrize};
  ToClient<std::string> TargetBidMarketAnnouncementMessage{this, &MarketUI::ShowWinner};

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnLocalPlayerStart() override;

 private:
  template <ItemKind kind>
  void Buy(std::string id, int quantity) {
    if (const auto action = TryBeginMarketBuy()) Answer(Sell(kind, id, quantity));
  }
  void BuyElite(int level) {
    if (const auto action = TryBeginMarketBuy()) Answer(SellElite(level));
  }
  void RedeemVoucher(std::string code);
  void Bid(std::string itemId, int gold);
  void TellAuctions();
  void SendAuctions();

  // Reads as false, and the player is told why, while he can't spend or receive anything.
  ServerEconomyActionGuard TryBeginAction(void (MarketUI::*refuse)(const std::string& why));
  ServerEconomyActionGuard TryBeginMarketBuy();
  std::string Sell(ItemKind kind, const std::string& id, int quantity);  // gives the answer
  std::string SellElite(int level);
  void Grant(const Item& item, int quantity);
  int GetGuildIslandBonusCount() const;
  void Answer(const std::string& text) {
    if (!text.empty()) TargetBuyResult(text);
  }

  void RefuseVoucher(const std::string& why) { TargetVoucherResult(why, false); }

  void ShowBuyResult(std::string message);
  void AdviseOnNewShip() const;
  void ShowVoucherResult(std::string message, bool success) {
    ShowVoucherNotification(message, !success);
  }
  void ShowAuctions(BidMarketSnapshot snapshot) { auctionsTold(snapshot); }
  void ShowPrize(std::string message);
  void ShowWinner(std::string message);
  void TellDiscount() { TargetSetMarketDiscount(GetGuildIslandBonusCount()); }
  void SetMarketDiscount(int islands) { cachedMarketDiscountIslands = islands; }
  ToClient<std::string> TargetBuyResult{this, &MarketUI::ShowBuyResult};
  ToClient<int> TargetSetMarketDiscount{this, &MarketUI::SetMarketDiscount};

  ToClient<std::string, bool> TargetVoucherResult{this, &MarketUI::ShowVoucherResult};
  ToClient<BidMarketSnapshot> TargetBidMarketSnapshot{this, &MarketUI::ShowAuctions};

  Cooldown buying, redeeming, telling;
  bool seedCannonDefsOnServerStart = false;  // copies the cannons to a table for other programs
};
