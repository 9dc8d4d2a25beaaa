#pragma once
#include "market/item_catalogue.h"
#include "net/net_component.h"

// The market, as a player visits it: what there is to buy, the same for everybody on both sides.
class MarketUI : public NetComponent, public ItemCatalogue {
 public:
  static bool IsMouseOverAnyIMGUI() { return false; }  // a window that registers its rectangle

  // Orders of the shop's window. Each is answered in its status line or as a reward. Ammunition is
  // bought by the round.
  void CmdBuyItem(const std::string& /*itemId*/, int /*quantity*/) {}  // cannons
  void CmdBuyAmmo(const std::string& /*ammoId*/, int /*quantity*/) {}
  void CmdBuySail(const std::string& /*sailId*/, int /*quantity*/) {}
  void CmdBuyPirate(const std::string& /*pirateId*/, int /*quantity*/) {}
  void CmdBuyCrewEquip(const std::string& /*crewId*/, int /*quantity*/) {}
  void CmdBuyBooster(const std::string& /*boosterId*/, int /*quantity*/) {}
  void CmdBuyEquipment(const std::string& /*equipId*/, int /*quantity*/) {}
  void CmdBuyHarpoon(const std::string& /*harpoonId*/, int /*quantity*/) {}
  void CmdBuyRocket(const std::string& /*rocketId*/, int /*quantity*/) {}
  void CmdBuyElite(int /*eliteLevel*/) {}
  void CmdRedeemVoucher(const std::string& /*code*/) {}
  void SetStatusMessage(const std::string& /*message*/, bool /*isError*/) {}
  static void ShowVoucherNotification(const std::string& /*message*/, bool /*isError*/) {}

  // What a price is after the discounts for this many guild islands and for premium time.
  int64_t ApplyAllDiscountsLong(int64_t baseCost, int /*islandBonusCount*/) const {
    return baseCost;
  }
  void CmdRequestMarketDiscount() {}
  int cachedMarketDiscountIslands = 0;  // 0 to 3, as last heard

  // The auctions share the window.
  void EnsureBidMarketUI(Object& /*shopPanel*/) {}
  void RequestBidMarketSnapshot() {}
  void SubmitBidMarketBid(const std::string& /*itemId*/, int /*bidGold*/) {}
  void SetMarketHeaderState(bool /*shopActive*/, bool /*voucherActive*/) {}
  void BringShopHeaderButtonToFront() {}
  void HideVoucherPanel() {}

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;

 private:
  bool seedCannonDefsOnServerStart = false;  // copies the cannons to a table for other programs
};
