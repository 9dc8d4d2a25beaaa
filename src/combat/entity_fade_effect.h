#pragma once
#include "engine/component.h"

// Fades a ship or animal in.
class EntityFadeEffect : public Component {
 public:
  void StartFadeIn() {}
};
