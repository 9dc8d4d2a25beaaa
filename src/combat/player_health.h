#pragma once
#include <cmath>

#include "net/net_call.h"
#include "net/net_identity.h"
#include "net/synced.h"
#include "persistence/player_snapshot.h"

struct PlayerDeathMessage;

// A player's ship can be hurt, mended and sunk. All damage and healing of a game goes through the
// operations below; loading and administrators set the fields themselves.
//
// A ship that sinks stops at once, its owner hears who did it, and the killer gets the credit. A
// moment later the wreck lies in the death zone, until it is sent back to sea.
class PlayerHealth final : public NetComponent, public SavedPart {
 public:
  Synced<int> hp{this, 15000, &PlayerHealth::OnHpSeen};
  Synced<int> maxHp{this, 15000};
  Synced<bool> isDead{this, false, &PlayerHealth::OnIsDeadChanged};
  // Until then Elmo's Fire slows the ship.
  Synced<double> elmoEndServerTime{this, 0, &PlayerHealth::OnElmoEndTimeChanged};

  struct Hit {
    int damage = 0;  // hit points that it took
    bool armorUsed = false;
  };
  // Armour softens every hit but that of a rocket and that of nobody. The names and shares of hit
  // points are what the owner reads if the ship sinks.
  Hit TakeDamageFromNpc(int damage, const std::string& npcName, int npcHpPercent);
  Hit TakeDamageFromPlayer(int damage, Connection& attacker);
  Hit TakeRocketDamage(int damage, Connection& attacker);
  Hit TakeDamage(int damage);  // by nobody

  void Heal(int amount);
  void HealFromSupport(int amount, NetIdentity& healer);
  void RefreshMaxHpFromElite();  // after a change of ship; it mends nothing

  void ServerRespawn(int newHp);  // where it lies; all clients see that it is afloat
  bool IsSinking() const { return sinking.IsRunning(); }  // not yet in the death zone
  // What the owner was told when the ship sank, for who logs in before the respawn. Empty if that
  // is forgotten.
  static PlayerDeathMessage GetRememberedDeathMessage(int playerId);

  static int GetHealthPercent(const NetIdentity& ship);  // -1: it has no hit points
  static std::string GetPlayerDisplayName(const NetIdentity& ship);
  // When a ship last fired at somebody or was hit; -INFINITY: never.
  static double GetLastFightTime(const Component& ship);

  // On the server's clock, and on a client's as it saw the ship lose hit points.
  double lastDamagedTime = -INFINITY;
  // On the server's clock.
  double lastLegitimateHealTime = -INFINITY, lastRespawnTime = -INFINITY;

  // Where the ship sank; no map while it sails.
  std::string deathMapId;
  float deathPosX = 0, deathPosY = 0;

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  void OnServerStart() override;
  void OnLocalPlayerStart() override;

 private:
  struct Attacker {
    std::string name;
    int hpPercent = -1;  // unknown
    Ref<Connection> player;
  };
  static Attacker AttackerBehind(Connection& player);
  Hit Take(int damage, bool isArmorOfUse, const Attacker& attacker);
  void OnHpChanged(bool isNewState = false);

  void ServerDie(const Attacker& attacker);
  void GoToDeathZone();
  void CreditKiller(Connection& killer);

  void ShowWhoAttacks(Ref<NetIdentity> attacker);
  void ShowWhoRepairs(Ref<NetIdentity> healer);
  void OnHpSeen(const int& before, const int& now);
  void OnIsDeadChanged(const bool& before, const bool& now);
  void OnElmoEndTimeChanged(const double& before, const double& now);

  ToClient<Ref<NetIdentity>> TargetBeingAttackedByPlayer{this, &PlayerHealth::ShowWhoAttacks};
  ToClient<Ref<NetIdentity>> TargetBeingRepairedByPlayer{this, &PlayerHealth::ShowWhoRepairs};

  RoutineHandle sinking;
};
