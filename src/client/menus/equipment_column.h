#pragma once
#include "client/hud/item_drag.h"
#include "client/kit/rows.h"
#include "persistence/item_list.h"

// A column of the ship menu: cannons or sails, either those aboard or those in storage. What the
// player clicks, or drags to the opposite column, changes sides.
class EquipmentColumn : public Component, public DropReceiver {
 public:
  Ref<EquipmentColumn> opposite;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnDrop(const PointerEvent& event) override;

 private:
  void Fill(const Element& card, const InventoryItemData& item);
  void AskToMove(const std::string& itemId) const;

  bool isStorage = false, isSail = false;
  Rows<InventoryItemData> cards;
  int shownCount = -1, shownRoom = 0;
};

// An item of a column. While it is dragged, the column where it may go is marked.
class EquipmentCard : public ItemDrag {
 public:
  std::string itemId;

  void OnBeginDrag(const PointerEvent& event) override;

 protected:
  std::string ItemHere() const override { return itemId; }
  void End() override;

 private:
  Ref<Object> target;
};
