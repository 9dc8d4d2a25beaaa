#pragma once
#include "engine/ui/ui.h"

// The player's keys and settings.
class GameKeybinds {
 public:
  static inline int MapJump = 'e';
  static bool IsInputFieldFocused() { return Ui::Get().IsTyping(); }
};
