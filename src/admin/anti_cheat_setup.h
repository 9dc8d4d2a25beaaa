#pragma once
#include "engine/component.h"

// Put into the server's scene and switched on, it creates what watches over players and tells the
// administrator about it. Otherwise the server's start does the same without a word.
class AntiCheatSetup : public Component {
 public:
  bool autoSetupEnabled = false;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
};
