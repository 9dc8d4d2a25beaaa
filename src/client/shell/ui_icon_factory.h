#pragma once
#include <string_view>

#include "engine/draw/sprite.h"

// Pictures that several screens share.
class UIIconFactory {
 public:
  static Sprite GoldIcon() { return Sprites::Load("UIIcons/gold"); }
  static Sprite PearlIcon() { return Sprites::Load("UIIcons/pearl"); }
  static Sprite GetCannonIcon(std::string_view /*itemId*/) { return {}; }
  static Sprite GetSailIcon(std::string_view /*sailId*/) { return {}; }
};
