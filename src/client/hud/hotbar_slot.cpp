/*
 * Shows one item of the hotbar and turns drags into requests to AmmoHotbar: swap, assign or clear.
 * A drop doesn't change the face here; that takes a call of Show with the new item.
 */
#include "client/hud/hotbar_slot.h"

#include <algorithm>

#include "client/hud/ammo_hotbar.h"
#include "client/hud/item_face.h"
#include "client/hud/item_use.h"
#include "client/kit/element.h"
#include "engine/ui/graphic.h"
#include "market/item.h"

static const Registered<HotbarSlot> registered;

static constexpr Color underDrag{2.4f, 2.1f, 1.5f};

void HotbarSlot::Show(const std::string& itemId, bool isMarked) {
  auto& face = *GetObject().GetBelow<ItemFace>(true);
  // Another item ends a drag that began here, because the drag still carries the old id. The same
  // item leaves a running drag alone.
  if (face.ItemId() != itemId) {
    End();
    face.Show(itemId);
  }
  const Element slot(GetObject());
  slot.Select(isMarked);
  slot.Hint([itemId] {
    const Item* item = Item::Find(itemId);
    return item ? ItemUse::Explain(*item) : Tip{"", "Drag an item here"};
  });
}

static ItemDrag* DragOf(const PointerEvent& event) {
  auto* drag = event.dragged ? event.dragged->Get<ItemDrag>() : nullptr;
  const Item* item = drag ? Item::Find(drag->DraggedItem()) : nullptr;
  static constexpr ItemKind usable[] = {ItemKind::Ammo, ItemKind::Harpoon, ItemKind::Rocket,
                                        ItemKind::Equipment};
  // No drag, an unknown item and a kind that isn't usable all give null, so the drop and the
  // highlight go by the same test.
  return item && std::ranges::count(usable, item->kind) ? drag : nullptr;
}

void HotbarSlot::OnDrop(const PointerEvent& event) {
  // The highlight goes first, as a refused drop returns early below.
  OnPointerExit(event);
  const auto* drag = DragOf(event);
  if (!drag || !bar) return;
  if (const auto* other = drag->Get<HotbarSlot>())
    bar->SwapSlots(other->number, number);
  else
    bar->AssignAmmoToSlot(number, drag->DraggedItem());
}

void HotbarSlot::OnEndDrag(const PointerEvent& event) {
  const bool isOnBar = event.target && event.target->GetAbove<HotbarSlot>();
  // A release over a slot, this one included, is left to OnDrop. The id has to be read before
  // ItemDrag::OnEndDrag, which empties it.
  if (bar && !isOnBar && !DraggedItem().empty()) bar->ClearSlot(number);
  ItemDrag::OnEndDrag(event);
}

void HotbarSlot::OnPointerEnter(const PointerEvent& event) {
  if (DragOf(event)) Get<Image>()->color = underDrag;
}
void HotbarSlot::OnPointerExit(const PointerEvent&) { Get<Image>()->color = {}; }
