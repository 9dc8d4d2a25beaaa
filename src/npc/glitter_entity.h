#pragma once
#include "net/net_component.h"

// Flotsam that players collect.
class GlitterEntity : public NetComponent {
 public:
  void ServerTickGlitter(float /*seconds*/) {}
};
