#pragma once
#include "engine/component.h"

class Button;

// Opens and closes the first bar of the HUD, for combat.
class SideMenuToggle : public Component {
 public:
  void Open() {}
  void ForceRefreshPanel() {}  // shows or hides the bar as it should be
};

// Does so for the second one, the hotbar. It stays as the player left it, at first open.
class SideMenuToggle2 : public Component {
 public:
  void ForceRefreshPanel();

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  void Toggle();

  Ref<Object> menuPanel;
  Ref<Button> toggleButton;
  bool isOpen = true;
};
