#pragma once
#include "net/net_component.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

// Lets its owner see the ranges of the own ship's weapons and the exact hit points of ships there.
// While the player is away, its time goes on.
class SeersVisionAbility : public NetComponent, public SavedPart {
 public:
  // Whether the own ship's vision is on and reaches this place.
  static bool ShouldShowHpAt(const Vec3&) { return false; }

  void Apply(const PlayerState& stored) { endUtc = stored.seerVisionRemaining; }
  void AddTo(PlayerSavePayload& player) const override { player.seerVisionRemaining = endUtc; }
  void OnLocalPlayerStart() override;

 private:
  double endUtc = 0;  // Unix seconds, on the server
};
