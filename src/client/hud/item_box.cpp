/*
 * Asks ItemUse about its items every frame and derives from that what the face shows and whether
 * the box can be seen. A click hands the box to the shared ItemPopup.
 */
#include "client/hud/item_box.h"

#include "client/hud/item_face.h"
#include "client/hud/item_popup.h"
#include "client/hud/item_use.h"
#include "client/kit/element.h"
#include "engine/fields.h"
#include "engine/ui/canvas.h"
#include "engine/world.h"

static const Registered<ItemBox> registered;

void ItemBox::Fields(FieldVisitor& field) {
  field("title", title);
  field("items", items);
}

void ItemBox::OnStart() {
  face = GetObject().GetBelow<ItemFace>(true);
  group = GetObject().GetOrAdd<CanvasGroup>();
  Element(GetObject()).Click(*this, [this] {
    GetWorld().FindFirst<ItemPopup>(true)->Toggle(*this);
  });
}

void ItemBox::OnUpdate() {
  // A box without a face skips all this and keeps the look it has.
  if (!face) return;
  static const std::string none;
  const std::string* chosen = &none;
  bool hasAny = false;
  for (const auto& itemId : items) {
    const ItemUse use = ItemUse::Of(itemId);
    hasAny |= use.count > 0;
    // When several items are on, the last in the list wins.
    if (use.isOn) chosen = &itemId;
  }
  if (face->ItemId() != *chosen) face->Show(*chosen);
  // The object itself stays active, so this update goes on and can bring the box back.
  group->alpha = hasAny;
  group->blocksPointer = hasAny;
}
