#pragma once
#include "client/hud/item_drag.h"
#include "client/kit/rows.h"
#include "persistence/item_list.h"

class PlayerInventory;

// A column of a menu: some of what the player has, either what is aboard or what is in storage.
// What he clicks, or drags to the opposite column, changes sides.
class ItemColumn : public Component, public DropReceiver {
 public:
  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnDrop(const PointerEvent& event) override;

 protected:
  virtual const ItemList& Items(const PlayerInventory& bag) = 0;
  virtual int Room(const PlayerInventory& bag) const = 0;  // aboard
  virtual void Fill(const Element& card, const InventoryItemData& item);

  // To the opposite column.
  virtual void AskToMove(Object& ship, const std::string& itemId) = 0;
  virtual void MoveAll(Object& ship) = 0;

  bool isStorage = false;

 private:
  friend class ItemCard;
  void Choose(const std::string& itemId);

  Ref<ItemColumn> opposite;
  Rows<InventoryItemData> cards;
  int shownCount = -1, shownRoom = 0;
};

// An item of a column. While it is dragged, the column where it may go is marked.
class ItemCard : public ItemDrag {
 public:
  std::string itemId;

  void OnBeginDrag(const PointerEvent& event) override;

 protected:
  std::string ItemHere() const override { return itemId; }
  void End() override;

 private:
  Ref<Object> target;
};
