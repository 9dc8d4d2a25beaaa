/*
 * Adapts ItemColumn to cannons or sails by overriding its source, limit and orders.
 */
#pragma once
#include "client/menus/item_column.h"

// Cannons or sails, in the ship menu.
class EquipmentColumn : public ItemColumn {
 public:
  void Fields(FieldVisitor& field) override;

 protected:
  const ItemList& Items(const PlayerInventory& bag) override;
  int Room(const PlayerInventory& bag) const override;
  void AskToMove(Object& ship, const std::string& itemId) override;
  void MoveAll(Object& ship) override;

 private:
  // Set in the scene; a column that leaves it out shows cannons.
  bool isSail = false;
};
