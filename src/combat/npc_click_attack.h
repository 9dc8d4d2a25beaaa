#pragma once
#include <cmath>

#include "net/synced.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

// The player's cannons.
class NpcClickAttack : public NetComponent, public SavedPart {
 public:
  Synced<std::string> savedAmmoId{this};  // what they fire

  float critMultiplier = 2;           // of the damage that a critical volley does
  double lastCombatTime = -INFINITY;  // on the server's clock
  void ClearAllTargets() {}
  void StartEquipmentChangeCharge(float /*seconds*/) {}
  void LoadBotTryAttackPlayer(NetIdentity& /*target*/, const std::string& /*ammoId*/) {}

  void AddTo(PlayerSavePayload& player) const override { player.selectedAmmo = savedAmmoId; }
};
