#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// Keeps its element as far from its corner of the screen as the scene says, however large the
// player has the HUD drawn: clear of the menu bar and of the squares' names, which keep their size.
class PinnedToCorner : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;

 private:
  Vec2 distance;  // pixels of a screen 1080 high
};
