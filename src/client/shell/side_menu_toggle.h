#pragma once
#include "engine/component.h"

// Opens and closes the first bar of the HUD, for combat.
class SideMenuToggle : public Component {
 public:
  void Open() {}
  void ForceRefreshPanel() {}  // shows or hides the bar as it should be
};

// Does so for the second one, the hotbar.
class SideMenuToggle2 : public Component {
 public:
  void ForceRefreshPanel() {}
};
