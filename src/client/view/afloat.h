#pragma once
#include "engine/component.h"

// Rocks its object gently on the waves, each at its own time.
class Afloat : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;
};
