#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"

// The bar over a computer ship or creature.
class NpcHealthBar : public Component {
 public:
  static const Sprite& GetSharedWhiteSprite();  // one unit wide and high, for all bars

  Vec3 barOffset{0, -0.8f};
  float barWidth = 0.8f, barHeight = 0.04f;

  void SetVisible(bool /*visible*/) {}
};
