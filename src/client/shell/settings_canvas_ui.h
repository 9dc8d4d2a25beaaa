#pragma once
#include "engine/component.h"

// The settings window.
class SettingsCanvasUI : public Component {
 public:
  static SettingsCanvasUI* Instance() { return nullptr; }

  bool IsOpen() const { return false; }
  bool IsMouseOver() const { return false; }  // and it is open
  void ForceApplySettings() {}                // as they are stored
};
