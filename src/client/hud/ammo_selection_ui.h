#pragma once
#include <string>

#include "engine/component.h"

// The box that shows the chosen ammunition and lets the player choose another.
class AmmoSelectionUI : public Component {
 public:
  std::string selectedAmmoId;  // what the own cannons fire; empty: nothing

  // The server isn't told.
  void ApplyLoadedAmmo(const std::string& ammoId) { selectedAmmoId = ammoId; }
};
