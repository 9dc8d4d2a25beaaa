#pragma once
#include "engine/component.h"

// The on-screen editor in which players arrange their HUD.
class UIConfigurator : public Component {
 public:
  static bool IsActive() { return false; }  // it is open
  static void Open() {}
  static void ApplySavedPositions() {}
  static void ResetAllSavedPositions() {}
};
