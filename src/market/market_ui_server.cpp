/*
 * Carries out a player's market orders on the server: wares, elite ships, vouchers and auction
 * bids. Each of these obtains a ServerEconomyActionGuard through TryBeginAction and holds it while
 * it works, so that a player's economy actions don't overlap. Sell and SellElite first check
 * whatever can refuse, then take payment, then hand over, and return the text that Answer sends.
 * Vouchers and bids finish in a callback, which carries the guard along and looks whether the
 * player's market is still there.
 */
#include <algorithm>
#include <limits>

#include "combat/player_health.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_system.h"
#include "market/bid_market_system.h"
#include "market/elite_def.h"
#include "market/market_ui.h"
#include "market/voucher.h"
#include "net/net_server.h"
#include "persistence/database_manager.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

namespace {
// The limit applies to one order, not to what a player may own. An empty text makes Answer stay
// silent; it mustn't be null, since Sell returns it as a std::string.
struct Trade {
  int most;             // pieces at once
  const char* unknown;  // the answer to an id that isn't sold, or none
};
Trade TradeIn(ItemKind kind) {
  switch (kind) {
    case ItemKind::Cannon:
      return {100000, "Item does not exist!"};
    case ItemKind::Ammo:
      return {100000, "Ammo does not exist!"};
    case ItemKind::Sail:
      return {PlayerInventory::MaxActiveSails, ""};
    case ItemKind::Pirate:
      return {100000, "Pirate does not exist!"};
    case ItemKind::Crew:
      return {9999, ""};
    case ItemKind::Harpoon:
      return {100000, "Harpoon does not exist!"};
    case ItemKind::Rocket:
      return {100000, "Rocket does not exist!"};
    case ItemKind::Equipment:
      return {100000, ""};
    case ItemKind::Booster:
      return {1, ""};
    case ItemKind::Elite:
      // Elite ships are ordered by level through SellElite. The limit of 0 makes Sell turn down
      // any quantity of them, as even 1 is too many.
      break;
  }
  return {0, ""};
}

// Before discounts. Part of a lot is rounded up.
int64_t CostOf(int lotPrice, const Item& item, int quantity) {
  // Widened to 64 bits before multiplying. At 10 gold for a lot of 100, 250 pieces cost (2500 +
  // 99) / 100 = 25 and 251 cost 26. The lot size must be at least 1.
  return (int64_t(lotPrice) * quantity + item.lotSize - 1) / item.lotSize;
}

bool CanPay(const PlayerCurrency& purse, int64_t gold, int64_t pearls) {
  return purse.gold >= gold && purse.pearls >= pearls;
}
void Pay(PlayerCurrency& purse, int64_t gold, int64_t pearls) {
  purse.RemoveGold(int(gold));
  purse.RemovePearls(int(pearls));
}
}  // namespace

ServerEconomyActionGuard MarketUI::TryBeginAction(
    void (MarketUI::*refuse)(const std::string& why)) {
  const auto& takesOrders = NetServer::Current().takesOrders;
  const int playerId = Get<ShipRouteMove>()->playerId;
  if (playerId < 1 || (takesOrders && !takesOrders(*Identity()))) {
    (this->*refuse)("Player not loaded yet.");
    return {};
  }
  auto action = ServerEconomyActionGuard::TryBegin(playerId);
  if (!action) (this->*refuse)("Please wait for your current economy action to finish.");
  return action;
}

// The cooldown comes first and is shared by wares and elite ships, so an order that is refused
// afterwards has still used it up.
ServerEconomyActionGuard MarketUI::TryBeginMarketBuy() {
  if (buying.TryBegin(BuyCooldown)) return TryBeginAction(&MarketUI::Answer);
  Answer("Please wait before buying again.");
  return {};
}

int MarketUI::GetGuildIslandBonusCount() const {
  const int playerId = Get<ShipRouteMove>()->playerId;
  return std::clamp(GuildIslandSystem::GetOwnedIslandBonusCountForPlayer(playerId), 0, 3);
}

std::string MarketUI::Sell(ItemKind kind, const std::string& id, int quantity) {
  // Set before the range check, so a booster order with quantity 0 or 50 still sells one.
  if (kind == ItemKind::Booster) quantity = 1;
  const Trade trade = TradeIn(kind);
  if (id.empty() || quantity < 1 || quantity > trade.most) return "";
  const Item* item = Item::Find(id);
  // The kind must match the command, or an item could be bought under the limits of another kind,
  // such as crew equipment without its cap.
  if (!item || item->kind != kind) return trade.unknown;

  const auto& inventory = *Get<PlayerInventory>();
  if (kind == ItemKind::Booster && inventory.HasBooster(id))
    return "You already own it! Gunner is permanent.";
  if (kind == ItemKind::Crew) {
    const int room = MaxCrewEquipmentPerItem - inventory.GetCrewEquipCount(id);
    if (room < 1)
      return Concat("Max ", MaxCrewEquipmentPerItem, ' ', item->displayName,
                    "! You can't buy more.");
    // Cut down rather than refused: with 230 owned, an order of 50 sells, charges and reports 10.
    quantity = std::min(quantity, room);
  }

  const int islands = GetGuildIslandBonusCount();
  const int64_t gold = ApplyAllDiscountsLong(CostOf(item->goldCost, *item, quantity), islands);
  const int64_t pearls = ApplyAllDiscountsLong(CostOf(item->pearlsCost, *item, quantity), islands);
  // Pay narrows to int. Without discounts, 100000 pieces at 30000 gold each make 3,000,000,000,
  // beyond the 2,147,483,647 an int holds.
  if (std::max(gold, pearls) > std::numeric_limits<int>::max())
    return "Purchase amount is too large!";
  auto& purse = *Get<PlayerCurrency>();
  if (!CanPay(purse, gold, pearls))
    return id == "equip_tropical_ticket" ? "Not enough pearls!" : "Not enough gold/pearls!";
  // Sails are mounted at once instead of stored, so the room for them must be known before
  // payment.
  if (kind == ItemKind::Sail && !inventory.CanAddSail(quantity)) return TooManySails;

  Pay(purse, gold, pearls);
  Grant(*item, quantity);
  if (kind == ItemKind::Booster)
    return Concat("Bought ", item->displayName, "! ",
                  id == "booster_vision" ? "+4 Vision Range permanent." : "+5% DMG permanent.");
  return Concat("Bought ", quantity, "x ", item->displayName,
                kind == ItemKind::Cannon ? " to storage for " : " for ",
                FormatPurchaseCostPlain(gold, pearls), '!');
}

// Puts paid wares where their kind belongs. Kinds that break out of the switch end at MarkDirty,
// whereas a booster is handed to the database directly and returns before it.
void MarketUI::Grant(const Item& item, int quantity) {
  auto& inventory = *Get<PlayerInventory>();
  switch (item.kind) {
    case ItemKind::Cannon:
      inventory.AddToStorage(item.id, quantity);
      break;
    case ItemKind::Ammo:
      inventory.AddAmmo(item.id, quantity);
      break;
    case ItemKind::Sail:
      inventory.AddSailToEquipped(item.id, quantity);
      // Has to follow the new sail, as the multiplier is read from the inventory.
      Get<ShipRouteMove>()->ApplySailSpeedBonus(inventory.GetSailSpeedMultiplier());
      break;
    case ItemKind::Pirate:
      inventory.AddPirates(quantity, item.id == "pirate_pearls");
      break;
    case ItemKind::Crew:
      inventory.AddCrewEquip(item.id, quantity);
      break;
    case ItemKind::Harpoon:
      inventory.AddHarpoon(item.id, quantity);
      break;
    case ItemKind::Rocket:
      inventory.AddRocket(item.id, quantity);
      break;
    case ItemKind::Equipment:
      inventory.AddEquipment(item.id, quantity);
      break;
    case ItemKind::Booster:
      inventory.AddBooster(item.id, quantity);
      if (auto* database = GetWorld().FindFirst<DatabaseManager>())
        database->SaveAllPlayerDataDirect(GetObject());
      return;
    case ItemKind::Elite:
      return;
  }
  MarkDirty(GetObject());
}

std::string MarketUI::SellElite(int level) {
  const bool isSpecial = level == EliteDef::RatPackLevel || level == EliteDef::GhostShipLevel ||
                         level == EliteDef::DesignAdminLevel || level == EliteDef::NewPlayerLevel;
  if (level < 1 || (level > EliteDef::MaxEliteLevel && !isSpecial)) return "";
  auto& elite = *Get<PlayerElite>();
  if (elite.OwnsElite(level)) return "You already bought this elite!";
  const EliteDef* ship = EliteDef::Get(level);
  if (!ship) return "Elite does not exist!";

  // A price in gold or pearls takes precedence: elite points are looked at only when neither is
  // above zero, and then they are compared without Pay being called.
  if (ship->goldCost > 0 || ship->pearlsCost > 0) {
    const int islands = GetGuildIslandBonusCount();
    const int64_t gold = ApplyAllDiscountsLong(ship->goldCost, islands);
    const int64_t pearls = ApplyAllDiscountsLong(ship->pearlsCost, islands);
    auto& purse = *Get<PlayerCurrency>();
    if (!CanPay(purse, gold, pearls))
      return Concat("Not enough gold/pearls! Required: ", FormatPurchaseCostPlain(gold, pearls),
                    '.');
    Pay(purse, gold, pearls);
  } else if (ship->elitePointsCost < 1) {
    return "This elite has no price!";
  } else if (elite.elitePoints < ship->elitePointsCost) {
    return Concat("Not enough Elite Points! Required: ", FormatGrouped(ship->elitePointsCost),
                  " ELP.");
  }

  const std::string name = ship->displayName;
  const bool isDesign = ship->IsDesignOnly();
  elite.UnlockElite(level);
  if (isDesign) {
    elite.SetWornElite(level);
  } else {
    elite.SetEquippedElite(level);
    auto& health = *Get<PlayerHealth>();
    // Hit points of 0 become 1, higher values stay. The unary plus yields a plain value, so that
    // both arguments of std::max have one type.
    health.hp = std::max(+health.hp, 1);
  }
  MarkDirty(GetObject());
  return Concat(isDesign ? "Bought and equipped design " : "Bought and selected ", name, '!');
}

void MarketUI::RedeemVoucher(std::string code) {
  if (!redeeming.TryBegin(VoucherCooldown))
    return RefuseVoucher("Please wait before trying another voucher code.");
  const auto action = TryBeginAction(&MarketUI::RefuseVoucher);
  if (!action) return;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return RefuseVoucher("Voucher server unavailable.");
  code = NormalizeVoucherCode(code);
  if (code.empty()) return RefuseVoucher("Enter a voucher code.");

  const int playerId = Get<ShipRouteMove>()->playerId;
  // The result comes through the callback, so the work takes copies of its values, and the
  // captured guard holds off other economy actions until then.
  database->Settle(
      "Voucher", {{playerId, {}}},
      [=](Deal& deal) { return TryClaimVoucher(deal, playerId, code); },
      [action, market = Ref(this)](const DealResult<VoucherClaim>& claim) {
        if (!market) return;
        // A settled deal can still say no through isGranted; the else branch is for a deal that
        // didn't go through at all.
        if (claim)
          market->TargetVoucherResult(claim->message, claim->isGranted);
        else
          market->RefuseVoucher(claim.RefusalOr("Voucher server error."));
      });
}

void MarketUI::Bid(std::string itemId, int gold) {
  if (gold < 1 || itemId.empty()) return Answer("Invalid bid.");
  const auto action = TryBeginAction(&MarketUI::Answer);
  if (!action) return;
  auto* auctions = GetWorld().FindFirst<BidMarketSystem>();
  if (!auctions) return Answer("Bid market unavailable.");
  auctions->TryPlaceBid(GetObject(), itemId, gold,
                        [action, market = Ref(this)](const std::string& text) {
                          if (!market) return;
                          market->Answer(text);
                          // Sent past the telling cooldown, so the bidder sees the auctions as
                          // they stand after his bid even if he has just asked.
                          market->SendAuctions();
                        });
}

void MarketUI::TellAuctions() {
  if (telling.TryBegin(SnapshotCooldown)) SendAuctions();
}

void MarketUI::SendAuctions() {
  if (auto* auctions = GetWorld().FindFirst<BidMarketSystem>())
    TargetBidMarketSnapshot(auctions->BuildSnapshot(*Get<PlayerElite>()));
}
