#include "client/menus/equipment_column.h"

#include "client/menus/ship_menu_ui.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "market/item.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

static const Registered<EquipmentColumn> registered;
static const Registered<EquipmentCard> registeredCard;

void EquipmentColumn::Fields(FieldVisitor& field) {
  field("opposite", opposite);
  field("isStorage", isStorage);
  field("isSail", isSail);
}

void EquipmentColumn::OnCreate() {
  const Element column(GetObject());
  cards.Setup(column("Content"), "Slot", &InventoryItemData::itemId,
              [this](const Element& card, const InventoryItemData& item) { Fill(card, item); });
  column("BulkBtn").Click(*this,
                          [this] { LocalPlayer()->Get<ShipMenuUI>()->MoveAll(isStorage, isSail); });
}

void EquipmentColumn::Fill(const Element& card, const InventoryItemData& data) {
  const Item& item = *Item::Find(data.itemId);
  const Sprite picture = Sprites::Load(item.iconSpritePath);
  card("Icon").Picture(picture);
  card("Name").Say(item.displayName);
  card("Qty").Say(Concat('x', data.quantity));
  card.Click(*this, [this, id = item.id] { AskToMove(id); });
  card.Hint([=, &item] {
    return Tip{item.displayName, Concat("Amount: ", data.quantity, '\n', item.text), picture};
  });
  card.Get<EquipmentCard>()->itemId = item.id;
}

void EquipmentColumn::AskToMove(const std::string& itemId) const {
  LocalPlayer()->Get<ShipMenuUI>()->CmdTryOpenMovePopup(itemId, isStorage, isSail);
}

void EquipmentColumn::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& bag = *player->Get<PlayerInventory>();
  const ItemList& items = isSail ? (isStorage ? bag.storageSails : bag.equippedSails).Items()
                                 : (isStorage ? bag.storageItems : bag.activeItems).Items();
  cards.Show(items);

  const int count = CountAll(items);
  const int room = isSail ? PlayerInventory::MaxActiveSails : bag.GetMaxActiveCannons();
  if (count == shownCount && room == shownRoom) return;
  shownCount = count;
  shownRoom = room;
  const Element column(GetObject());
  column("Txt").Say(isStorage ? Concat("In storage ", '(', count, ')')
                              : Concat("Equipped ", '(', count, '/', room, ')'));
}

void EquipmentColumn::OnDrop(const PointerEvent& event) {
  const auto* card = event.dragged ? event.dragged->Get<EquipmentCard>() : nullptr;
  if (card && card->GetObject().GetAbove<EquipmentColumn>() == opposite)
    opposite->AskToMove(card->itemId);
}

void EquipmentCard::OnBeginDrag(const PointerEvent& event) {
  ItemDrag::OnBeginDrag(event);
  target = GetObject().GetAbove<EquipmentColumn>()->opposite->GetObject();
  Element(target.Get()).Select(true);
}

void EquipmentCard::End() {
  Element(target.Get()).Select(false);
  ItemDrag::End();
}
