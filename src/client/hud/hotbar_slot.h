#pragma once
#include "client/hud/item_drag.h"

class AmmoHotbar;

// A place on the hotbar. What is dropped on it stays there, two slots swap what they hold, and what
// the player drags off the bar is gone from it.
class HotbarSlot : public ItemDrag, public DropReceiver, public HoverReceiver {
 public:
  Ref<AmmoHotbar> bar;  // of the own ship
  int number = 0;       // from 0

  void Show(const std::string& itemId, bool isMarked);

  void OnDrop(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;
  void OnPointerEnter(const PointerEvent& event) override;
  void OnPointerExit(const PointerEvent&) override;
};
