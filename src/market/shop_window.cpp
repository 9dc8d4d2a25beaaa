/*
 * Fills the scene's shop with wares and sends the player's orders to his MarketUI. The first
 * OnEnable that finds a market ties each section to its scene rows through Bind and Fill; later
 * ones fetch the market again, clear the filters and lay the shop out. ShowFromTop decides which
 * sections, rows and cards are active, while OnUpdate refreshes the texts of active cards and
 * hides what has just been bought without moving the rest. Orders go out through Buy, and replies
 * come back by the answered signal, of which the refusals appear in the status line.
 */
#include "market/shop_window.h"

#include <algorithm>

#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"

static const Registered<ShopWindow> registered;
static const OfferedOperation toggle("ShopWindow.ToggleMarket", &ShopWindow::ToggleMarket);

static constexpr int mostAtOnce = 99999;
static constexpr double discountRefreshSeconds = 2;

namespace {
// By filter; the scene has them in an order of its own.
constexpr struct {
  ItemKind kind;
  const char* title;
} sectionTitles[] = {
    {ItemKind::Cannon, "CANNONS"},      {ItemKind::Ammo, "CANNONBALLS"},
    {ItemKind::Sail, "SAILS"},          {ItemKind::Pirate, "PIRATES"},
    {ItemKind::Crew, "CREW EQUIPMENT"}, {ItemKind::Elite, "ELITE SHIPS"},
    {ItemKind::Booster, "BOOSTERS"},    {ItemKind::Harpoon, "HARPOONS"},
    {ItemKind::Rocket, "ROCKETS"},      {ItemKind::Equipment, "EQUIPMENT"},
};

// An id such as "elite_12" gives 12, and one without a readable number gives 0. Call it only for
// elite ids, since substr throws when the id is shorter than 6 characters.
int LevelOf(const Item& ship) { return ParseNumber<int>(ship.id.substr(6)).value_or(0); }

bool IsOwnedForGood(const Item& item, const Object& player) {
  if (item.kind == ItemKind::Booster) return player.Get<PlayerInventory>()->HasBooster(item.id);
  return item.kind == ItemKind::Elite && player.Get<PlayerElite>()->OwnsElite(LevelOf(item));
}

// Reads what was typed within bounds: empty text and "-5" give 0, "123456" gives 99999.
int QuantityIn(const InputField& field) {
  return std::clamp(ParseNumber<int>(field.GetText()).value_or(0), 0, mostAtOnce);
}
void SetQuantity(InputField& field, int quantity) {
  field.SetText(Concat(std::clamp(quantity, 0, mostAtOnce)));
}
}  // namespace

void ShopWindow::Fields(FieldVisitor& field) { field("eliteShips", eliteShips); }

void ShopWindow::ToggleMarket() {
  if (LocalPlayer()) Get<Window>()->Toggle();
}

void ShopWindow::OnCreate() {
  const Element shop(GetObject());
  gold = shop("GoldTxt").Get<Text>();
  pearls = shop("PearlTxt").Get<Text>();
  status = shop("StatusBar").Get<StatusLine>();
  shop("ResetFilter").Click(*this, [this] { ResetFilters(); });
}

void ShopWindow::OnEnable() {
  const NetIdentity* player = LocalPlayer();
  market = player ? player->Get<MarketUI>() : nullptr;
  if (!market) return;
  // The window can be enabled again and again, so the former handler goes first; otherwise one
  // refusal would be told several times.
  market->answered.Remove(*this);
  market->answered.Add(*this, [this](const std::string& message, bool isBought) {
    if (!isBought) status->Tell(message, Palette::red);
  });

  const Element shop(GetObject());
  if (sections.empty()) {
    // Elite ships are known once the player's own ship is there.
    sections.resize(std::size(sectionTitles));
    // The index ties three things together: section i belongs to entry i of sectionTitles and to
    // the scene object named "Filter_" and i.
    for (size_t i = 0; i < sections.size(); ++i) {
      const Element row = shop(Concat("Filter_", i));
      sections[i].filterRow = row.Get();
      sections[i].filter = row.Get<Toggle>();
      Bind(sections[i], shop("Content"), sectionTitles[i].title, sectionTitles[i].kind);
      sections[i].filter->changed.Add(*this, [this](bool) { ShowFromTop(); });
    }
  }
  shop("ShopPanel").Get<Tabs>()->Choose(0);
  for (auto& section : sections) section.filter->SetOn(false, false);
  ShowFromTop();
}

std::vector<Item> ShopWindow::WaresOf(ItemKind kind) const {
  if (kind != ItemKind::Elite) return {Item::All(kind).begin(), Item::All(kind).end()};
  std::vector<Item> ships;
  for (int level : eliteShips)
    if (const Item* ship = Item::Find(Concat("elite_", level))) ships.push_back(*ship);
  return ships;
}

// Hands the wares to the places in rows whose names begin like "Row_CANNONS_", in scene order.
// With 7 wares and two rows of 4 places, the eighth place is switched off. A ware beyond the last
// place gets no card, so the scene must have places enough.
void ShopWindow::Bind(Section& section, const Element& content, const char* title, ItemKind kind) {
  section.label = content(Concat("Label_", title)).Get();
  const auto wares = WaresOf(kind);
  const std::string rowName = Concat("Row_", title, '_');
  size_t next = 0;
  for (Object* row : content.Get()->Children()) {
    if (!row->name.starts_with(rowName)) continue;
    section.rows.push_back(row);
    for (Object* object : row->Children()) {
      object->SetActive(next < wares.size());
      // Goes on instead of stopping, as the places left over must be switched off too.
      if (next == wares.size()) continue;
      section.cards.push_back({.item = wares[next++], .object = *object});
      Fill(section.cards.back());
    }
  }
}

void ShopWindow::Fill(Card& card) {
  const Item& item = card.item;
  const Element face(card.object.Get());
  const Sprite picture = Sprites::Load(item.iconSpritePath);
  card.price = face("Price").Get<Text>();
  card.owned = face("Amt").Get<Text>();
  card.quantity = face("QtyInput").Get<InputField>();
  face("Name").Say(item.displayName);
  face("Effect").Say(item.Effect());
  face("ItemImg").Picture(picture);
  face("PriceIcon")
      .Picture(Sprites::Load(item.goldCost > 0 ? "UIIcons/gold" : "UIIcons/pearl"))
      .Show(item.goldCost > 0 || item.pearlsCost > 0);
  face.Hint([=] { return Tip{item.displayName, item.text, picture}; });

  // The handlers below hold the scene's input field and a copy of the item, not the Card, whose
  // address can change when the vector of cards grows.
  InputField& quantity = *card.quantity;
  SetQuantity(quantity, 0);
  quantity.ended.Add(*this,
                     [&quantity](const auto&) { SetQuantity(quantity, QuantityIn(quantity)); });
  face("MinusBtn").Click(*this, [&quantity] { SetQuantity(quantity, QuantityIn(quantity) - 1); });
  face("PlusBtn").Click(*this, [&quantity] { SetQuantity(quantity, QuantityIn(quantity) + 1); });
  // The field starts at 0, and buying at 0 orders one piece.
  face("BuyBtn").Click(*this,
                       [=, this, &quantity] { Buy(item, std::max(QuantityIn(quantity), 1)); });
  // There is never more than one of these.
  const bool isSingle = item.kind == ItemKind::Elite || item.kind == ItemKind::Booster;
  for (const char* part : {"MinusBtn", "QtyInput", "PlusBtn"}) face(part).Show(!isSingle);
}

// Too many sails are refused before the cooldown begins, so the player can correct the number and
// buy at once. The cooldown has the server's length and drops early clicks without sending them.
void ShopWindow::Buy(const Item& item, int quantity) {
  if (item.kind == ItemKind::Sail && quantity > PlayerInventory::MaxActiveSails)
    return status->Tell(MarketUI::TooManySails, Palette::red);
  if (!market || !buying.TryBegin(MarketUI::BuyCooldown)) return;
  switch (item.kind) {
    case ItemKind::Cannon:
      return market->CmdBuyItem(item.id, quantity);
    case ItemKind::Ammo:
      return market->CmdBuyAmmo(item.id, quantity);
    case ItemKind::Sail:
      return market->CmdBuySail(item.id, quantity);
    case ItemKind::Pirate:
      return market->CmdBuyPirate(item.id, quantity);
    case ItemKind::Crew:
      return market->CmdBuyCrewEquip(item.id, quantity);
    case ItemKind::Elite:
      return market->CmdBuyElite(LevelOf(item));
    case ItemKind::Booster:
      return market->CmdBuyBooster(item.id, 1);
    case ItemKind::Harpoon:
      return market->CmdBuyHarpoon(item.id, quantity);
    case ItemKind::Rocket:
      return market->CmdBuyRocket(item.id, quantity);
    case ItemKind::Equipment:
      return market->CmdBuyEquipment(item.id, quantity);
  }
}

// Switches all filters on, or all off if they were on already. Filters in hidden rows count as on,
// or else a section with nothing to sell would keep the button from switching the others off.
void ShopWindow::ResetFilters() {
  const bool areAllOn = std::ranges::all_of(sections, [](const Section& section) {
    return section.filter->IsOn() || !section.filterRow->IsActiveSelf();
  });
  for (auto& section : sections) section.filter->SetOn(!areAllOn, false);
  ShowFromTop();
}

// Lays out the shop anew from what the player owns; market must be set.
void ShopWindow::ShowFromTop() {
  const Object& player = market->GetObject();
  const auto isForSale = [&](const Card& card) { return !IsOwnedForGood(card.item, player); };
  for (auto& section : sections) {
    const bool isOffered = std::ranges::any_of(section.cards, isForSale);
    section.filterRow->SetActive(isOffered);
    // A filter left on in a hidden row would count as filtering below and hide the sections whose
    // own filters are off.
    if (!isOffered) section.filter->SetOn(false, false);
  }
  const bool isFiltered =
      std::ranges::any_of(sections, [](const Section& section) { return section.filter->IsOn(); });
  for (auto& section : sections) {
    const bool isShown =
        section.filterRow->IsActiveSelf() && (!isFiltered || section.filter->IsOn());
    section.label->SetActive(isShown);
    // Cards come before rows, because a row shows only if one of its places is itself active.
    for (auto& card : section.cards) card.object->SetActive(isForSale(card));
    for (Object* row : section.rows)
      row->SetActive(isShown && std::ranges::any_of(row->Children(), &Object::IsActiveSelf));
  }
  GetObject().GetBelow<ScrollView>()->SetPosition(1);
}

ShopWindow::Holding ShopWindow::HoldingOf(const Item& item, const PlayerInventory& inventory) {
  const auto mounted = [&](const auto& active, const auto& stored, int most) {
    // With 12 cannons mounted, 30 stored and room for 20, the holding is 42 owned, 12 mounted, 20
    // most. Kinds that don't use this helper leave the last two at 0.
    const int count = CountOf(active.Items(), item.id);
    return Holding{count + CountOf(stored.Items(), item.id), count, most};
  };
  switch (item.kind) {
    case ItemKind::Cannon:
      return mounted(inventory.activeItems, inventory.storageItems,
                     inventory.GetMaxActiveCannons());
    case ItemKind::Sail:
      return mounted(inventory.equippedSails, inventory.storageSails,
                     PlayerInventory::MaxActiveSails);
    case ItemKind::Pirate:
      return {item.id == "pirate_pearls"
                  ? inventory.storagePiratesLevel2 + inventory.equippedPiratesLevel2
                  : inventory.storagePirates + inventory.equippedPirates};
    case ItemKind::Crew:
      return {inventory.GetCrewEquipCount(item.id)};
    case ItemKind::Ammo:
      return {inventory.GetAmmoCount(item.id)};
    case ItemKind::Harpoon:
      return {inventory.GetHarpoonCount(item.id)};
    case ItemKind::Rocket:
      return {inventory.GetRocketCount(item.id)};
    case ItemKind::Equipment:
      return {inventory.GetEquipmentCount(item.id)};
    case ItemKind::Elite:
    case ItemKind::Booster:
      break;
  }
  return {};
}

// A cannon held as 42, 12, 20 reads "Owned: x42 (Active: 12/20)". Wares owned only once can say
// "Not Owned" outright, since their cards vanish when owned.
std::string ShopWindow::Describe(const Item& item, const Holding& holding) {
  const std::string owned = Concat("Owned: x", FormatGrouped(holding.owned));
  const auto mounted = [&](const char* word) {
    return Concat(owned, " (", word, ": ", holding.mounted, '/', holding.most, ')');
  };
  switch (item.kind) {
    case ItemKind::Cannon:
      return mounted("Active");
    case ItemKind::Sail:
      return mounted("Equipped");
    case ItemKind::Crew:
      return Concat(owned, '/', MarketUI::MaxCrewEquipmentPerItem);
    case ItemKind::Elite:
    case ItemKind::Booster:
      return "Not Owned";
    default:
      return owned;
  }
}

std::string ShopWindow::PriceOf(const Item& item, const Discount& discount) const {
  if (item.goldCost <= 0 && item.pearlsCost <= 0)
    return item.elitePointsCost > 0 ? Concat(FormatGrouped(item.elitePointsCost), " ELP") : "Free";
  // This is the price of a whole lot, hence the lot size behind it, and a single figure: the
  // larger of the two costs.
  const int64_t price =
      market->ApplyAllDiscountsLong(std::max(item.goldCost, item.pearlsCost), discount.islands);
  float percent = float(discount.islands) * 3;
  // Premium takes a tenth off what remains after the islands: three islands give 9, and with
  // premium 100 - 91 * 0.9 = 18.1. The percentage is worked out apart from ApplyAllDiscountsLong,
  // so the two must be kept in step.
  if (discount.isPremium) percent = 100 - (100 - percent) * 0.9f;
  std::string text = FormatGrouped(price);
  if (item.lotSize > 1) text += Concat("<size=75%> / ", item.lotSize, "</size>");
  if (percent > 0)
    text += Concat("<size=75%><color=#4FB84F> (-", FormatAtMost(percent, 1), "%)</color></size>");
  return text;
}

void ShopWindow::OnUpdate() {
  if (!market) return Get<Window>()->Close();
  // The answer arrives later in cachedMarketDiscountIslands, and a following frame picks it up;
  // until then prices use the last known count.
  if (asking.TryBegin(discountRefreshSeconds)) market->CmdRequestMarketDiscount();
  const auto& purse = *market->Get<PlayerCurrency>();
  gold->SetText(FormatGrouped(purse.gold));
  pearls->SetText(FormatGrouped(purse.pearls));

  const auto& inventory = *market->Get<PlayerInventory>();
  const Discount discount{market->cachedMarketDiscountIslands, inventory.IsPremium()};
  for (auto& section : sections) {
    for (auto& card : section.cards) {
      if (!card.object->IsActiveSelf()) continue;
      // Its place stays empty: a second click must not buy what would move up.
      const bool isSold = IsOwnedForGood(card.item, market->GetObject());
      // Scaling to nothing leaves the object active, so its neighbours keep their places until
      // ShowFromTop runs.
      card.object->SetLocalScale(isSold ? Vec3() : Vec3(1, 1, 1));
      // An empty shownDiscount differs from any discount, so the first pass writes the price and
      // later ones write only after a change. shownHolding below works likewise.
      if (card.shownDiscount != discount) {
        card.shownDiscount = discount;
        Element(card.price->GetObject()).Say(PriceOf(card.item, discount));
      }
      if (const Holding holding = HoldingOf(card.item, inventory); card.shownHolding != holding) {
        card.shownHolding = holding;
        Element(card.owned->GetObject()).Say(Describe(card.item, holding));
      }
    }
  }
}
