#pragma once
#include "net/net_component.h"

// An animal of the sea.
class AnimalEntity : public NetComponent {
 public:
  void ServerTickAnimal(float /*seconds*/) {}
};
