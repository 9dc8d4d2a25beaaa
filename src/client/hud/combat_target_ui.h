#pragma once
#include <vector>

#include "client/hud/target_frame.h"

class NpcShip;

// Shows whom the own ship fights or mends, and below him who does that to it: attackers pulse red,
// friends who mend green. Ships that fire at the own one have red rings. Everybody stays for some
// seconds after his last shot.
class CombatTargetUI : public Component {
 public:
  void OnAttackingPlayer(NetIdentity& player) { target = {player, false}; }
  void OnRepairingPlayer(NetIdentity& player) { target = {player, true}; }
  void OnBeingAttackedBy(NpcShip& ship);
  void OnBeingAttackedByPlayer(NetIdentity& attacker) { Add({attacker, false}); }
  void OnBeingRepairedByPlayer(NetIdentity& healer) { Add({healer, true}); }

  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  struct Opponent {
    Ref<NetIdentity> who;
    bool mends = false;
    float secondsLeft = 6.2f;
  };
  void FollowOwnAttack();
  void Add(const Opponent& next);
  bool HasLeft(const Opponent& one) const;
  void ShowRing(const Opponent& one, bool isAttacking) const;

  Opponent target;
  std::vector<Opponent> others;  // the oldest first
  TargetFrame targetFrame, rows[6];
};
