/*
 * Each update asks the derived column for its items and hands them to the rows, which fill a card
 * for each through Fill. A click on a card, or its drop on the opposite column, ends in Choose of
 * the column that holds it, and from there in the derived AskToMove. Nothing here changes the
 * inventory: a move shows once Items returns something else.
 */
#include "client/menus/item_column.h"

#include "engine/fields.h"
#include "engine/text.h"
#include "market/item.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

static const Registered<ItemCard> registeredCard;

void ItemColumn::Fields(FieldVisitor& field) {
  field("opposite", opposite);
  field("isStorage", isStorage);
}

void ItemColumn::OnCreate() {
  const Element column(GetObject());
  cards.Setup(column("Content"), "Slot", &InventoryItemData::itemId,
              [this](const Element& card, const InventoryItemData& item) { Fill(card, item); });
  column("BulkBtn").Click(*this, [this] {
    if (NetIdentity* player = LocalPlayer()) MoveAll(player->GetObject());
  });
}

void ItemColumn::Fill(const Element& card, const InventoryItemData& data) {
  const Item& item = *Item::Find(data.itemId);
  const Sprite picture = Sprites::Load(item.iconSpritePath);
  card("Icon").Picture(picture);
  card("Name").Say(item.displayName);
  card("Qty").Say(Concat('x', data.quantity));
  card.Click(*this, [this, id = item.id] { Choose(id); });
  // The hint may run after Fill has returned, so data and picture are copied. Only item is held by
  // reference, so its definition must stay where it is.
  card.Hint([=, &item] {
    return Tip{item.displayName, Concat("Amount: ", data.quantity, '\n', item.text), picture};
  });
  card.Get<ItemCard>()->itemId = item.id;
}

void ItemColumn::Choose(const std::string& itemId) {
  if (NetIdentity* player = LocalPlayer()) AskToMove(player->GetObject(), itemId);
}

void ItemColumn::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& bag = *player->Get<PlayerInventory>();
  const ItemList& items = Items(bag);
  cards.Show(items);

  const int count = CountAll(items), room = Room(bag);
  // The count starts at -1, so even an empty column gets its caption on the first update. The
  // cards are shown before this check because their mix can change while the total stays the same.
  if (count == shownCount && room == shownRoom) return;
  shownCount = count;
  shownRoom = room;
  const Element column(GetObject());
  column("Txt").Say(isStorage ? Concat("In storage ", '(', count, ')')
                              : Concat("Equipped ", '(', count, '/', room, ')'));
}

void ItemColumn::OnDrop(const PointerEvent& event) {
  const auto* card = event.dragged ? event.dragged->Get<ItemCard>() : nullptr;
  // The item leaves the opposite column, so that column's Choose must run: its AskToMove knows the
  // direction. A card dropped on its own column does nothing.
  if (card && card->GetObject().GetAbove<ItemColumn>() == opposite) opposite->Choose(card->itemId);
}

void ItemCard::OnBeginDrag(const PointerEvent& event) {
  ItemDrag::OnBeginDrag(event);
  target = GetObject().GetAbove<ItemColumn>()->opposite->GetObject();
  Element(target.Get()).Select(true);
}

// Unmarks the object kept in target by OnBeginDrag, so mark and unmark reach the same column.
void ItemCard::End() {
  Element(target.Get()).Select(false);
  ItemDrag::End();
}
