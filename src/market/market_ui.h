#pragma once
#include "market/item_catalogue.h"
#include "net/net_component.h"

// The market, as a player visits it: what there is to buy, the same for everybody on both sides.
class MarketUI : public NetComponent, public ItemCatalogue {
 public:
  static bool IsMouseOverAnyIMGUI() { return false; }  // a window that registers its rectangle

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;

 private:
  bool seedCannonDefsOnServerStart = false;  // copies the cannons to a table for other programs
};
