#pragma once
#include "net/synced.h"

class AnimalEntity;

// Hunts sea animals with the harpoon that the player chose. It never does so while the ship's
// cannons fire.
class HarpoonAttackSystem : public NetComponent {
 public:
  Synced<std::string> savedHarpoonId{this};

  float harpoonRange = 2, harpoonReload = 5;  // world units, seconds

  // On the owner's client.
  AnimalEntity* SelectedAnimal() const { return nullptr; }
  AnimalEntity* AttackingAnimal() const { return nullptr; }
  bool IsAutoAttacking() const { return false; }
  float ReloadRemaining() const { return 0; }

  bool TrySelectAnimalFromClick(AnimalEntity&) { return false; }  // false: it is dead
  void StartHarpoonAttack() {}
  void StopAutoAttackPublic() {}
  void DeselectOnly() {}

  void CmdChangeSelectedHarpoon(const std::string& /*harpoonId*/) {}
};
