#pragma once
#include <string>

#include "net/synced.h"

class Connection;

// A ship that the computer sails: a pirate, an admiral, the boss of the event map, or a tower of a
// guild island. It fights back, pays all who helped to sink it, and returns. Who creates one sets
// its values before it is spawned.
class NpcShip : public NetComponent {
 public:
  Synced<std::string> npcName{this, "Pirate"};
  Synced<std::string> mapId{this};
  Synced<bool> isAdmiralBoss{this}, isGuildIslandTower{this};
  Synced<int> hp{this, 100}, maxHp{this, 100};
  Synced<bool> isDead{this};
  Synced<double> elmoEndServerTime{this};  // until then Elmo's fire slows the ship

  // On the server.
  bool isTropicalBoss = false;
  int goldReward = 0, pearlsReward = 0, expReward = 0;  // for all contributors together
  int npcDamage = 5, npcMinDamage = 5, npcMaxDamage = 5;
  float npcAttackCooldown = 2, npcAttackRange = 6;  // seconds, world units
  bool autoAggroOnProximity = false;                // attacks who comes near
  float proximityAggroRange = 6;

  // `showText` lets everybody see the number; a volley shows its own.
  void TakeDamage(int /*damage*/, Connection& /*attacker*/, bool /*isCrit*/, bool /*showText*/) {}
  bool IsFriendlyGuildTowerAttacker(const Connection& /*attacker*/) const { return false; }
  bool IsInCombat() const { return false; }
  void ServerClearAggroState() {}
  void ServerRespawnGuildTower() {}

  virtual void ServerTickNpc(float /*seconds*/) {}
};
