#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"

// The bar over a computer ship or creature.
class NpcHealthBar : public Component {
 public:
  static const Sprite& GetSharedWhiteSprite();  // one unit wide and high, for all bars
};
