#pragma once
#include "engine/component.h"

// Lets clicks through the clear parts of pictures that only decorate. What the player presses,
// drags or scrolls feels him over its whole rectangle.
class UIAlphaHitSetup : public Component {
 public:
  void OnStart() override;
};
