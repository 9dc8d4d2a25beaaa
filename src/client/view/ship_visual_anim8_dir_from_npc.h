#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"

// Shows a computer ship from the side to which it heads, on the sprite of its own object somewhere
// below the ship.
class ShipVisualAnim8Dir_FromNpc : public Component {
 public:
  Sprite originalSprite;  // its portrait
};
