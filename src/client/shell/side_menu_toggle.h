#pragma once
#include "engine/component.h"

class Button;

// Opens and closes a bar of the HUD. It stays as the player left it, also over a restart.
class BarToggle : public Component {
 public:
  void Open() { isOpen = true; }  // until the player closes it
  void ForceRefreshPanel();       // shows or hides the bar as it should be

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 protected:
  BarToggle(const char* settingsKey, bool isOpen) : settingsKey(settingsKey), isOpen(isOpen) {}

 private:
  void Toggle();

  const char* const settingsKey;
  bool isOpen;  // at first, until the player decides
  Ref<Object> menuPanel;
  Ref<Button> toggleButton;
};

// The first bar, for combat.
class SideMenuToggle : public BarToggle {
 public:
  SideMenuToggle() : BarToggle("menuja_open", false) {}
};

// The second one, the hotbar.
class SideMenuToggle2 : public BarToggle {
 public:
  SideMenuToggle2() : BarToggle("menuja2_open", true) {}
};
