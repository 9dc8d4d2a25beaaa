#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"

// Notices when a client's program stood still. The voyages of that time then arrive all at once and
// would be replayed in a rush; instead every ship goes to where the server has it now.
class ClientFreezeDetector final : public Component {
 public:
  // All ships, also those that appear within the next seconds, take the server's next word as it
  // is.
  static void ActivateWorldHardResyncWindow(float seconds);
  static bool IsWorldHardResyncWindowActive();

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  float freezeThreshold = 1;
  float resyncCooldown = 3;
  Cooldown resync;
  double ignoredUntil = 0;  // who comes back to the program has not been frozen
};
