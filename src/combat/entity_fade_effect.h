#pragma once
#include "engine/component.h"

// Lets a ship or animal appear gradually when it comes into sight, with its name and health bar.
class EntityFadeEffect : public Component {
 public:
  void StartFadeIn() {}
  bool IsFading() const { return false; }  // nobody else touches the sprites' opacity then
};
