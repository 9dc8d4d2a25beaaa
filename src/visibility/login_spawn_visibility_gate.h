#pragma once
#include "engine/component.h"

// Keeps a ship out of everybody else's sight while its player's data is still loading.
class LoginSpawnVisibilityGate : public Component {
 public:
  bool hiddenFromOtherPlayers = true;

  void Fields(FieldVisitor& field) override;
  static bool Hides(const Component& component);  // the object that it belongs to
};
