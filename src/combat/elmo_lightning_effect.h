#pragma once
#include "engine/component.h"

// The lightning around a ship that Elmo's Fire slows.
class ElmoLightningEffect : public Component {
 public:
  // Who asks for it destroys it before asking again.
  static ElmoLightningEffect* Spawn(Object& /*ship*/, float /*seconds*/, int /*sortingOrder*/) {
    return nullptr;
  }
};
