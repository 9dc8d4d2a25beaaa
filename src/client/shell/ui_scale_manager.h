#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

// Draws HUD and windows as large as the player wants them, but no window larger than the screen.
class UIScaleManager : public Component {
 public:
  static void ApplyScale();

  void OnUpdate() override;

 private:
  size_t canvasCount = 0;
  Rect screen;  // its free part at the last pass
};
