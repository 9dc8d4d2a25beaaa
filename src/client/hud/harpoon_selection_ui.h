#pragma once
#include <string>

#include "engine/component.h"

// The box that shows the chosen harpoon and lets the player choose another.
class HarpoonSelectionUI : public Component {
 public:
  std::string selectedHarpoonId;  // empty: none

  void ApplyLoadedHarpoon(const std::string& /*harpoonId*/) {}  // the server isn't told

  // From its list to the hotbar.
  static bool IsHarpoonDragging() { return false; }
  static std::string GetDraggingHarpoonId() { return {}; }
};
