#pragma once
#include <string>

#include "engine/component.h"

class Sprite;
struct PointerEvent;

// Nine slots for ammunition, harpoons, rockets and whatever else a player wants at hand. Keys and
// clicks use them.
class AmmoHotbar : public Component {
 public:
  // Ammunition comes here from the list of AmmoSelectionUI.
  static void StartDrag(const std::string& /*ammoId*/, const Sprite& /*icon*/,
                        const PointerEvent&) {}
  static void UpdateDrag(const PointerEvent&) {}
  static void EndDrag(const PointerEvent&) {}
};
