#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// Keeps its element as far from its corner of the screen as the scene says, however large the
// player has the HUD drawn: clear of the squares' names, which keep their size, and of the menu bar,
// which pushes it down where it grows.
class PinnedToCorner : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;

 private:
  Vec2 distance;  // pixels of a screen 1080 high
};
