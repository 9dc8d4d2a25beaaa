/*
 * Stores whether a ship is hidden, and answers that question for any component's object.
 */
#include "visibility/login_spawn_visibility_gate.h"

#include "engine/fields.h"
#include "engine/object.h"

static const Registered<LoginSpawnVisibilityGate> registered;

void LoginSpawnVisibilityGate::Fields(FieldVisitor& field) {
  field("hiddenFromOtherPlayers", hiddenFromOtherPlayers);
}

bool LoginSpawnVisibilityGate::Hides(const Component& component) {
  // An object without a gate is not hidden.
  const auto* gate = component.Get<LoginSpawnVisibilityGate>();
  return gate && gate->hiddenFromOtherPlayers;
}
