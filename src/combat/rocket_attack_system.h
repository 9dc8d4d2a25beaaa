#pragma once
#include <string>

#include "net/net_call.h"
#include "net/net_identity.h"
#include "net/synced.h"

class Connection;
class NpcShip;
class PlayerHealth;

// Fires rockets and Elmo's Fire at the target of the own cannons. A rocket hits hard; Elmo's Fire
// does no damage and slows the ship that it hits. Each has to be made ready anew after a shot.
class RocketAttackSystem : public NetComponent {
 public:
  static constexpr char ROCKET_ID[] = "rocket_basic", ELMO_ID[] = "rocket_elmo";

  Synced<double> cooldownEndTime{this}, elmoCooldownEndTime{this};  // on the server's clock

  float CooldownRemaining(std::string_view rocketId) const;    // seconds
  void ActivateRocketFromHotbar(const std::string& rocketId);  // on the owner's client

  Command<Ref<NetIdentity>> CmdFireRocketAtPlayer{this, &RocketAttackSystem::FireRocketAtPlayer};
  Command<Ref<NetIdentity>> CmdFireRocketAtNpc{this, &RocketAttackSystem::FireRocketAtNpc};
  Command<Ref<NetIdentity>> CmdFireElmoAtPlayer{this, &RocketAttackSystem::FireElmoAtPlayer};
  Command<Ref<NetIdentity>> CmdFireElmoAtNpc{this, &RocketAttackSystem::FireElmoAtNpc};

  void OnCreate() override { syncToOwnerOnly = true; }

 private:
  void FireRocketAtPlayer(Connection& player, Ref<NetIdentity> target);
  void FireRocketAtNpc(Connection& player, Ref<NetIdentity> target);
  void FireElmoAtPlayer(Connection& player, Ref<NetIdentity> target);
  void FireElmoAtNpc(Connection& player, Ref<NetIdentity> target);

  // Whom it may hit, or none.
  PlayerHealth* FindPlayer(const Ref<NetIdentity>& target) const;
  NpcShip* FindNpc(const Ref<NetIdentity>& target, const Connection& player) const;
  bool Launch(const char* rocketId, const NetIdentity& target);
  Synced<double>& EndOfCooldown(std::string_view rocketId);

  NetIdentity* ChooseTarget() const;
  void ShowRocket(Vec3 from, Ref<NetIdentity> target, int damage);
  void ShowElmo(Vec3 from, Ref<NetIdentity> target);
  void ShowCooldown(std::string rocketId, float remaining);
  void ShowOutOfRange() {}
  bool IsShownHere(const Ref<NetIdentity>& target) const;

  ToObservers<Vec3, Ref<NetIdentity>, int> RpcShowRocket{this, &RocketAttackSystem::ShowRocket};
  ToObservers<Vec3, Ref<NetIdentity>> RpcShowElmo{this, &RocketAttackSystem::ShowElmo};
  ToClient<std::string, float> TargetRocketCooldownRemaining{this,
                                                             &RocketAttackSystem::ShowCooldown};
  ToClient<> TargetRocketOutOfRange{this, &RocketAttackSystem::ShowOutOfRange};
};
