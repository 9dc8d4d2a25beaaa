#pragma once
#include <string>

#include "engine/component.h"
#include "engine/cooldown.h"

class NetIdentity;
class NpcClickAttack;

// Aims the own ship's cannons. A click selects a ship; a double click on it, the attack key or the
// fire button attack it. From then on the cannons fire whenever they are loaded, until the target
// is sunk or out of range, or the player stops them. A target that is still too far away is
// attacked if it comes into range within the next moments; else the player reads that it isn't.
class FireControl : public Component {
 public:
  // Ships of players or of the computer; each may be none. One that sank is attacked no more, but
  // stays the target until it is under water.
  NetIdentity* Selected() const { return selected.Get(); }
  NetIdentity* Target() const { return target.Get(); }
  bool IsFiring() const { return isFiring; }

  void Select(NetIdentity* ship);  // or none
  void Attack();                   // the selected ship, or else the selected animal
  void Stop();                     // the cannons, or else the harpoons
  void StopCannons();
  void ClearTargets();

  bool CanHitNow() const;           // what is selected
  float ReloadLeft() const;         // the part of the time that it takes
  const std::string& Ammo() const;  // empty: none is chosen

  // The server's answers to an order to fire.
  void OnFired(float reload);
  void OnReloading(float remaining);
  void OnOutOfRange();

  static constexpr char outOfRange[] = "Too far away.";
  void Warn(const std::string& text);  // not too often

  void OnStart() override;
  void OnUpdate() override;

 private:
  void OnClick();
  void KeepFiring();
  void ForgetSunkShips();
  void Aim(NetIdentity* nextSelected, NetIdentity* nextTarget);
  void ShowRings(NetIdentity& ship) const;

  bool HasAmmo() const;
  const char* WhyCannonsRest() const;                   // none: they can fire
  const char* WhyNotAt(const NetIdentity& ship) const;  // none: the rules allow it

  Ref<NpcClickAttack> cannons;
  Ref<NetIdentity> selected, target;
  bool isFiring = false;
  float reloadTime = 1;
  Cooldown reloading, waiting;  // for the server's answer, or for another try
  Cooldown doubleClick, warning, sinking;
  RoutineHandle patience;  // with a target that is too far away
};
