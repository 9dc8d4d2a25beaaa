#pragma once
#include <string>

#include "net/net_call.h"
#include "net/net_identity.h"
#include "net/synced.h"
#include "npc/npc_fight.h"
#include "npc/sinking_look.h"
#include "world/map_followers.h"

class Connection;

// A ship that the computer sails: a pirate, an admiral, the boss of the event map, or a tower of a
// guild island. It fights back, pays all who helped to sink it, and returns. Who creates one sets
// its values before it is spawned; it then finds its place on the map that it names.
class NpcShip : public NetComponent, public MapResident {
 public:
  Synced<std::string> npcName{this, "Pirate"};
  Synced<std::string> mapId{this};
  Synced<bool> isAdmiralBoss{this}, isGuildIslandTower{this};
  Synced<int> hp{this, 100}, maxHp{this, 100};
  Synced<bool> isDead{this, false, &NpcShip::OnDeadChanged};
  // Until then Elmo's fire slows the ship.
  Synced<double> elmoEndServerTime{this, 0, &NpcShip::OnElmoEndTimeChanged};

  // On the server.
  bool isTropicalBoss = false;
  int goldReward = 0, pearlsReward = 0, expReward = 0;  // for all contributors together
  int npcDamage = 5, npcMinDamage = 5, npcMaxDamage = 5;
  float npcAttackCooldown = 2, npcAttackRange = 6;  // seconds, world units
  bool autoAggroOnProximity = false;                // attacks who comes near
  float proximityAggroRange = 6;
  float respawnTime = 30;         // seconds
  float combatPauseDuration = 7;  // for which it fights after the last hit

  // `showText` lets everybody see the number; a volley shows its own.
  void TakeDamage(int damage, Connection& attacker, bool isCrit, bool showText);
  bool IsFriend(const NetIdentity& ship) const;  // only towers have some
  bool IsFriendlyGuildTowerAttacker(const Connection& attacker) const;
  bool IsInCombat() const { return fight.IsOn(); }
  bool IsMapAwake() const;  // somebody's ship is there, if only an offline one
  void ServerClearAggroState() { fight.End(); }
  void ServerRespawnGuildTower();

  virtual void ServerTickNpc(float seconds);

  // Lets everybody who sees the ship see the number over a player's ship.
  ToObservers<Ref<NetIdentity>, int> RpcShowDamageOnPlayer{this, &NpcShip::ShowDamageOnPlayer};

  const std::string& HomeMapId() const override { return mapId; }
  void ClientSetVisibleForMap(bool visible) override { look.SetVisibleForMap(visible); }

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnServerStop() override;
  void OnClientStart() override;

 private:
  friend class NpcFight;

  void Die(Connection& killer);
  void GrantMapDesign(Connection& killer) const;
  void ShareLoot(const Connection& killer) const;
  void Respawn();

  void OnDeadChanged(const bool&, const bool& now) { look.OnDeadChanged(now); }
  void OnElmoEndTimeChanged(const double& before, const double& now);
  void ShowShot(Ref<NetIdentity> target, int damage, bool hasArmor);
  void ShowDamage(int damage, bool isCrit);
  void ShowDamageOnPlayer(Ref<NetIdentity> player, int damage);
  void ShowSinking();
  void ShowRespawn() { look.Return(); }
  void ShowReward(int gold, int pearls, int exp, bool isKiller);
  void ShowMapDesign();

  ToObservers<Ref<NetIdentity>, int, bool> RpcNpcShootCannonball{this, &NpcShip::ShowShot};
  ToObservers<int, bool> RpcShowDamageOnNpc{this, &NpcShip::ShowDamage};
  ToObservers<> RpcSinkShip{this, &NpcShip::ShowSinking};
  ToObservers<> RpcRespawnAt{this, &NpcShip::ShowRespawn};
  ToClient<int, int, int, bool> TargetShowReward{this, &NpcShip::ShowReward};
  ToClient<> TargetRaidMapDesignUnlocked{this, &NpcShip::ShowMapDesign};

  NpcFight fight{*this};
  double respawnAt = 0;
  SinkingLook look{*this, {"Ship"}};  // on a client
};
