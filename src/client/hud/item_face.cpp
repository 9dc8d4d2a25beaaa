/*
 * Draws the item whose id it was given. Show changes the picture and resets the rest; OnUpdate
 * then asks ItemUse each frame for tint, clock and count.
 */
#include "client/hud/item_face.h"

#include <algorithm>

#include "client/hud/item_use.h"
#include "client/kit/element.h"
#include "engine/numbers.h"
#include "engine/ui/text.h"
#include "market/item.h"

static const Registered<ItemFace> registered;

static constexpr int endlessCount = 1'000'000;
static constexpr Color dim{0.4f, 0.4f, 0.4f};

void ItemFace::OnCreate() {
  const Element face(GetObject());
  picture = face("Icon").Get<Image>();
  clock = face("Clock").Get<Image>();
  endless = face("Endless").Get<Image>();
  count = face("Count").Get<Text>();
  // Show may have come before the pieces were found. It then kept only the id, which is drawn now.
  Refresh();
}

void ItemFace::Show(const std::string& nextItemId) {
  itemId = nextItemId;
  if (picture) Refresh();
}

void ItemFace::Refresh() {
  const Item* item = Item::Find(itemId);
  picture->sprite = item ? Sprites::Load(item->iconSpritePath) : Sprite();
  picture->SetEnabled(bool(picture->sprite));
  clock->fill = 0;
  endless->SetEnabled(false);
  count->SetText("");
  // Differs from any count of 0 or more, so the next update writes the text anew even if the
  // number is the same.
  shownCount = -1;
}

void ItemFace::OnUpdate() {
  if (!picture->IsEnabled()) return;
  const ItemUse use = ItemUse::Of(itemId);
  // A switch is dim while it is off, even if the player has it; the others are dim only without a
  // count.
  const bool isOfUse = use.count > 0 && (use.meaning != ItemUse::Switch || use.isOn);
  picture->color = isOfUse ? Color() : dim;
  // With 2 of 8 seconds left, the clock is a quarter full.
  clock->fill = std::min(use.wait / use.longestWait, 1.f);
  if (use.count == std::exchange(shownCount, use.count)) return;
  endless->SetEnabled(use.count >= endlessCount);
  count->SetText(use.count >= endlessCount ? "" : FormatGrouped(use.count));
}
