#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// Tells in the settings how fast the game draws, and how large a picture.
class GraphicsReadout : public Component {
 public:
  void OnUpdate() override;

 private:
  struct Values {
    float fps = -1, ms = 0;
    Vec2 screen;
    int cap = 0;
    bool operator==(const Values&) const = default;
  };
  Values shown;
};
