#pragma once
#include "engine/component.h"

class Button;

// Opens and closes a bar of the HUD. It stays as the player left it, also over a restart.
class BarToggle : public Component {
 public:
  bool IsOpen() const { return isOpen; }
  void Toggle();
  void Open() { isOpen = true; }  // until the player closes it again
  void Close() { isOpen = false; }
  void ForceRefreshPanel();  // shows or hides the bar as it should be

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 protected:
  explicit BarToggle(const char* settingsKey) : settingsKey(settingsKey) {}
  virtual void OnToggleClicked() { Toggle(); }

 private:
  const char* const settingsKey;
  bool isOpen = true;
  Ref<Object> menuPanel;
  Ref<Button> toggleButton;
};

// The first bar, for combat.
class SideMenuToggle : public BarToggle {
 public:
  SideMenuToggle() : BarToggle("menuja_open") {}
};

// The second one, the hotbar. It rests while the player is dead.
class SideMenuToggle2 : public BarToggle {
 public:
  SideMenuToggle2() : BarToggle("menuja2_open") {}
  void OnToggleClicked() override;
};
