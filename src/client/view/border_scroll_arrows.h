#pragma once
#include "engine/component.h"

class RectTransform;

// Marks the edges of the view where the pointer scrolls it, once the player has a ship to leave.
class BorderScrollArrows : public Component {
 public:
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  Ref<RectTransform> view;  // over the game's
};
