#pragma once
#include "engine/component.h"

class Button;

// Opens and closes the first bar of the HUD, for combat. Every login opens it; what the player
// chose holds until then, also over a restart.
class SideMenuToggle : public Component {
 public:
  void Open() { isOpen = true; }
  void ForceRefreshPanel();  // shows or hides the bar as it should be

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  void Toggle();

  Ref<Object> menuPanel;
  Ref<Button> toggleButton;
  bool isOpen = false;
};

// Does so for the second one, the hotbar.
class SideMenuToggle2 : public Component {
 public:
  void ForceRefreshPanel() {}
};
