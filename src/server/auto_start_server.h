#pragma once
#include "engine/component.h"

// Starts the server before any other component starts, so that all of them find it running. When it
// cannot start, the program ends.
class AutoStartServer final : public Component {
 public:
  static constexpr int startNumber = -1'000'000;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  int serverTargetFps = 60;
};
