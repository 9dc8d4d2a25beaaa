#pragma once
#include "client/menus/item_column.h"

// Pirates, in the crew menu: those who can board other ships, or those who wait.
class PirateColumn : public ItemColumn {
 protected:
  const ItemList& Items(const PlayerInventory& bag) override;
  int Room(const PlayerInventory& bag) const override;
  void Fill(const Element& card, const InventoryItemData& pirates) override;
  void AskToMove(Object& ship, const std::string& itemId) override;
  void MoveAll(Object& ship) override;

 private:
  ItemList pirates;
};
