#pragma once
#include "engine/component.h"

// Applies the player's settings, and knows the settings window.
class SettingsMenu : public Component {
 public:
  static bool IsOpen() { return false; }
  static bool IsMouseOverSettingsWindow() { return false; }  // and it is open

  void StartAmbientAfterLogin() {}  // no sound is heard before
};
