/*
 * Holds the item ids of the nine slots and turns keys and clicks into uses of them. OnStart
 * connects the slots of the scene and reads the stored ids; Fill runs later, once a choice of
 * ammunition or harpoon is known. Every change of the ids or the mark ends in Show, which redraws
 * all slots and stores them.
 */
#include "client/hud/ammo_hotbar.h"

#include <algorithm>

#include "client/hud/ammo_selection_ui.h"
#include "client/hud/harpoon_selection_ui.h"
#include "client/hud/hotbar_slot.h"
#include "client/hud/item_use.h"
#include "client/kit/element.h"
#include "client/view/world_input.h"
#include "engine/key_codes.h"
#include "engine/text.h"
#include "engine/world.h"
#include "market/item.h"

// Counts from 0, while the slots in the scene count from 1: HotbarSlot_1 is stored as
// ammo_hotbar_0.
static std::string KeyOf(int slot) { return Concat("ammo_hotbar_", slot); }

void AmmoHotbar::OnStart() {
  Object* bar = GetWorld().FindInScene("AmmoHotbar");
  if (!bar) return SetEnabled(false);
  for (int i = 0; i < int(slots.size()); ++i) {
    const Element slot = bar->Child(Concat("HotbarSlot_", i + 1));
    slot.Click(*this, [this, i] { SelectSlot(i); });
    slots[i] = slot.Get<HotbarSlot>();
    slots[i]->bar = this;
    slots[i]->number = i;
    // An id that names no item leaves the slot empty, and the Show below then stores it as empty.
    const std::string stored = GetWorld().settings.GetString(KeyOf(i));
    if (Item::Find(stored)) items[i] = stored;
  }
  Show();
}

void AmmoHotbar::OnDestroy() {
  for (auto& slot : slots)
    if (slot) slot->Show("", false);
}

void AmmoHotbar::OnUpdate() {
  if (!isFilled) Fill();
  // Slot 0 answers to key 1 and slot 8 to key 9, in the digit row and on the keypad.
  for (int i = 0; i < int(slots.size()); ++i)
    if (WorldInput::WentDown(Key::Digit0 + 1 + i) || WorldInput::WentDown(Key::Keypad0 + 1 + i))
      SelectSlot(i);
  // Ammunition that has run out loses its mark but keeps its slot.
  if (!marked.empty() && ItemUse::Of(marked).count == 0) {
    marked.clear();
    Show();
  }
}

static bool IsLoaded(const std::string& itemId) {
  const Item* item = Item::Find(itemId);
  return item && (item->kind == ItemKind::Ammo || item->kind == ItemKind::Harpoon) &&
         ItemUse::Of(itemId).count > 0;
}

// Tried each frame until something is chosen, then never again, even if the bar needed nothing.
void AmmoHotbar::Fill() {
  const auto& ammo = Get<AmmoSelectionUI>()->Chosen();
  const auto& harpoon = Get<HarpoonSelectionUI>()->Chosen();
  if (ammo.empty() && harpoon.empty()) return;
  isFilled = true;
  // One loaded slot is enough to leave the bar alone. If just one of the two is chosen, the other
  // writes an empty id into an empty slot, which changes nothing.
  if (std::ranges::none_of(items, IsLoaded))
    for (const auto& chosen : {ammo, harpoon})
      if (const auto free = std::ranges::find(items, ""); free != items.end()) *free = chosen;
  marked = ammo;
  Show();
}

void AmmoHotbar::SelectSlot(int slot) {
  const std::string& itemId = items[slot];
  // Read before Begin, so the test below sees the count from before the use.
  const ItemUse use = ItemUse::Of(itemId);
  ItemUse::Begin(itemId);
  if (use.meaning != ItemUse::Choice || use.count == 0) return;
  marked = itemId;
  Show();
}

void AmmoHotbar::AssignAmmoToSlot(int slot, const std::string& itemId) {
  // Clears the item's old slot first, so it doesn't lie in two.
  std::ranges::replace(items, itemId, "");
  items[slot] = itemId;
  Show();
}

void AmmoHotbar::SwapSlots(int a, int b) {
  std::swap(items[a], items[b]);
  Show();
}

void AmmoHotbar::ClearSlot(int slot) {
  items[slot].clear();
  Show();
}

void AmmoHotbar::Show() {
  // A mark whose item is no longer on the bar is dropped, so callers needn't care about it. This
  // also settles the mark that Fill sets.
  if (std::ranges::find(items, marked) == items.end()) marked.clear();
  KeyValueStore& settings = GetWorld().settings;
  for (int i = 0; i < int(slots.size()); ++i) {
    slots[i]->Show(items[i], !marked.empty() && items[i] == marked);
    settings.SetString(KeyOf(i), items[i]);
  }
  settings.Save();
}
