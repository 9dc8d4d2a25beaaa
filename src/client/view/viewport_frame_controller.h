#pragma once
#include "engine/component.h"
#include "engine/input.h"

// Lays out the view of the sea in the window.
class ViewportFrameController : public Component {
 public:
  static Rect GetViewportPixelBounds() {  // the whole screen without a controller
    const Vec2 size = Input::Get().ScreenSize();
    return {0, 0, size.x, size.y};
  }
};
