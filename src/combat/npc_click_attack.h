#pragma once
#include <cmath>

#include "net/synced.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

class NpcShip;

// The player's cannons. They fire at the ship that the player selected as long as it is in range,
// and the server decides on every volley.
class NpcClickAttack : public NetComponent, public SavedPart {
 public:
  Synced<std::string> savedAmmoId{this};  // what they fire

  float fallbackRange = 5;            // of cannons that have none of their own
  float critMultiplier = 2;           // of the damage that a critical volley does
  double lastCombatTime = -INFINITY;  // on the server's clock

  // On the owner's client, each may be none.
  NpcShip* SelectedNpc() const { return nullptr; }
  NetIdentity* SelectedPlayer() const { return nullptr; }
  NpcShip* AttackingNpc() const { return nullptr; }
  NetIdentity* AttackingPlayer() const { return nullptr; }
  bool IsAutoAttacking() const { return false; }
  bool IsRepairAmmoSelected() const { return false; }

  void DeselectOnly() {}  // and fires on
  void StopAutoAttackPublic() {}
  void ClearAllTargets() {}
  void StartEquipmentChangeCharge(float /*seconds*/) {}

  void CmdAttackNpc(NetIdentity& /*ship*/, const std::string& /*ammoId*/) {}
  void CmdAttackPlayer(NetIdentity& /*target*/, const std::string& /*ammoId*/) {}
  void CmdChangeSelectedAmmo(const std::string& /*ammoId*/) {}
  void LoadBotTryAttackPlayer(NetIdentity& /*target*/, const std::string& /*ammoId*/) {}

  void AddTo(PlayerSavePayload& player) const override { player.selectedAmmo = savedAmmoId; }
};
