/*
 * A small shop for tests. Each update hands the stock of the current tab to the row list, whose
 * filler writes a ware into its row, and a click on the row's button spends gold and reports on
 * the status line. OnCreate must run before OnUpdate, as it sets up the list and finds the status
 * line.
 */
#pragma once
#include "client/kit/element.h"
#include "client/kit/rows.h"
#include "client/kit/status_line.h"
#include "client/kit/tabs.h"
#include "engine/text.h"

struct Ware {
  std::string id, name, icon, seller;
  int price = 0;
  bool operator==(const Ware&) const = default;
};

// A shop as a screen of the game would be written.
class TrialShop : public Component {
 public:
  std::vector<Ware> stock[2];  // of each tab
  // filled goes up with each run of the row filler, so a test can tell refilled rows from reused
  // ones.
  int gold = 1000, filled = 0;

  void OnCreate() override {
    const Element shop(GetObject());
    status = shop("StatusText").Get<StatusLine>();
    wares.Setup(shop("Content"), "Row", &Ware::id, [this](const Element& row, const Ware& ware) {
      ++filled;
      const Sprite icon = Sprites::Load(ware.icon);
      row("Icon").Picture(icon);
      row("Name").Say(ware.name);
      row("Seller").Write(ware.seller);
      row("Price").Say(Concat(ware.price, " gold"));
      // The ware is captured by value, so the button sells what the row was filled with, even if
      // stock has changed since.
      row("BuyBtn").Click(*this, [this, ware] { Buy(ware); });
      row.Hint([=] { return Tip{ware.name, "Sold by " + AsWritten(ware.seller), icon}; });
    });
  }

  void OnUpdate() override { wares.Show(stock[Get<Tabs>()->Current()]); }

 private:
  void Buy(const Ware& ware) {
    // A price equal to the gold is still paid: 1000 of 1000 leaves 0.
    if (ware.price > gold) return status->Tell("Not enough gold/pearls!", Palette::red);
    gold -= ware.price;
    status->Tell(Concat("Bought ", ware.name), Palette::green);
  }

  Rows<Ware> wares;
  Ref<StatusLine> status;
};
