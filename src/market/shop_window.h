#pragma once
#include <optional>
#include <string>
#include <vector>

#include "client/kit/element.h"
#include "client/kit/status_line.h"
#include "engine/cooldown.h"
#include "market/market_ui.h"

class InputField;
class PlayerInventory;
class Text;
class Toggle;

// The shop, as its player sees it: a section of cards for each kind of ware, filters beside them.
// The scene has the cards; they take the wares in the catalogue's order. What can be owned only
// once vanishes when it is bought. Nothing moves up before the shop is opened anew or filtered; a
// section without wares then goes, and so does its filter.
class ShopWindow : public Component {
 public:
  void ToggleMarket();

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;

 private:
  struct Holding {  // of an item
    int owned = 0, mounted = 0, most = 0;
    bool operator==(const Holding&) const = default;
  };
  struct Discount {
    int islands = 0;
    bool isPremium = false;
    bool operator==(const Discount&) const = default;
  };
  struct Card {
    Item item;
    Ref<Object> object;
    Ref<Text> price, owned;
    Ref<InputField> quantity;
    std::optional<Holding> shownHolding;
    std::optional<Discount> shownDiscount;
  };
  struct Section {
    Ref<Object> label, filterRow;
    std::vector<Object*> rows;
    Ref<Toggle> filter;
    std::vector<Card> cards;
  };

  std::vector<Item> WaresOf(ItemKind kind) const;
  void Bind(Section& section, const Element& content, const char* title, ItemKind kind);
  void Fill(Card& card);
  void Buy(const Item& item, int quantity);
  void ResetFilters();
  void ShowFromTop();
  static Holding HoldingOf(const Item& item, const PlayerInventory& inventory);
  static std::string Describe(const Item& item, const Holding& holding);
  std::string PriceOf(const Item& item, const Discount& discount) const;

  std::vector<int> eliteShips;  // those for sale, by level; the others are earned
  std::vector<Section> sections;
  Ref<Text> gold, pearls;
  Ref<StatusLine> status;
  Ref<MarketUI> market;  // of the player who looks
  Cooldown buying, asking;
};
