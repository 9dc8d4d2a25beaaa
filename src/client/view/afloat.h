#pragma once
#include "engine/component.h"

// Rocks its object gently on the waves, each at its own time. One that sinks keels over.
class Afloat : public Component {
 public:
  bool isSinking = false;

  void OnCreate() override;
  void OnUpdate() override;

 private:
  float heel = 0;  // degrees
};
