#pragma once
#include "engine/component.h"

// A small ship that goes down over the ship of whoever sank one.
class UserSunkEffect : public Component {
 public:
  static void Spawn(Object& winner);
  void OnStart() override { Start(GoDown()); }

 private:
  Routine GoDown();
};
