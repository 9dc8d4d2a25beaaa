/*
 * Carries an item id and its picture from the start of a drag to its end. Disabling the component
 * ends the drag too, so no picture stays behind.
 */
#include "client/hud/item_drag.h"

#include <utility>

#include "client/hud/item_face.h"
#include "client/kit/element.h"
#include "engine/ui/rect_transform.h"
#include "engine/world.h"
#include "market/item.h"

static const Registered<ItemDrag> registered;

std::string ItemDrag::ItemHere() const { return GetObject().GetBelow<ItemFace>()->ItemId(); }

void ItemDrag::OnBeginDrag(const PointerEvent& event) {
  itemId = ItemHere();
  // An empty place makes no picture, and OnDrag then has nothing to move.
  if (itemId.empty()) return;
  picture = GetWorld().Instantiate(*GetWorld().Template("dragged_item"));
  Element(picture.Get())("Icon").Picture(Sprites::Load(Item::Find(itemId)->iconSpritePath));
  // Puts the picture under the pointer at once, not only at the next move.
  OnDrag(event);
}

void ItemDrag::OnDrag(const PointerEvent& event) {
  if (picture) picture->FindBelow("Icon")->Get<RectTransform>()->SetScreenPosition(event.position);
}

void ItemDrag::End() {
  itemId.clear();
  GetWorld().Destroy(std::exchange(picture, nullptr).Get());
}
