#pragma once
#include <cmath>

#include "npc/loot.h"

class NetIdentity;
class NpcShip;

// How a computer ship fights on the server. It remembers who hit it and fires at them while they
// are in range. An ordinary ship forgets them when nobody has hit it for a while; aggressors,
// admirals and towers never do. An aggressor also fires at whoever comes near, and a tower, once
// provoked, at everybody but its friends.
class NpcFight {
 public:
  explicit NpcFight(NpcShip& ship) : ship(ship) {}

  void OnHit(int playerId, int taken);
  void Tick();
  void End();  // and bears nobody a grudge
  bool IsOn() const { return isOn; }

  const DamageShares& Damage() const { return damage; }

 private:
  bool Forgives() const;
  bool HasHitUs(const NetIdentity& other) const;
  bool IsTarget(const NetIdentity& other) const;
  NetIdentity* ChooseTarget() const;
  void FireAt(NetIdentity& target);

  NpcShip& ship;
  DamageShares damage;
  bool isOn = false;
  double lastHit = -INFINITY, nextShot = 0, nextLook = 0;
};
