#pragma once
#include <cmath>

#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/synced.h"

class Particles;

// A ship mends itself on its player's order, some hit points at a time, until it is whole, somebody
// hits it or the player has enough of it. Everybody near sees it sparkle.
class ShipRepairSystem : public NetComponent {
 public:
  Synced<bool> isRepairing{this, false, &ShipRepairSystem::OnRepairChanged};
  double lastRepairHealTime = -INFINITY;  // on the server's clock

  float TickInterval() const;  // seconds between two gains
  void CancelRepairFromServer();

  Command<> CmdStartRepair{this, &ShipRepairSystem::StartRepair};
  Command<> CmdStopRepair{this, &ShipRepairSystem::StopRepair};

  // On a client.
  void OnRepairClicked();  // the own ship's player begins or ends it
  void SuppressEffectsAfterTeleport();

  void Fields(FieldVisitor& field) override;
  void OnLocalPlayerStart() override;

 private:
  void StartRepair();
  void StopRepair();
  Routine Repair();

  void OnRepairChanged(const bool& before, const bool& now);
  void AddStars();
  Routine Sparkle();

  int healPerTick = 5000;
  float tickInterval = 3;
  Cooldown toggling;
  RoutineHandle repairing;

  Cooldown fullNotice, teleport;  // on a client
  RoutineHandle sparkling;
  Ref<Particles> stars;
};
