#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/net_identity.h"
#include "net/synced.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

class AnimalEntity;

// Hunts sea animals with the harpoon that the player chose. A click selects an animal, a double
// click on it, the attack key or the fire button begin the hunt: a throw whenever the next harpoon
// is ready, until the animal is dead or out of range. It never hunts while the ship's cannons fire.
class HarpoonAttackSystem : public NetComponent, public SavedPart {
 public:
  Synced<std::string> savedHarpoonId{this};  // the player's choice, also after the next login

  float harpoonRange = 2, harpoonReload = 5;  // world units, seconds
  Cooldown reloading;  // on the server, and as the owner's client heard of it

  // On the owner's client.
  AnimalEntity* SelectedAnimal() const { return selected.Get(); }
  AnimalEntity* AttackingAnimal() const { return target.Get(); }
  bool IsAutoAttacking() const { return isHunting; }
  float ReloadRemaining() const { return float(reloading.Remaining()); }

  bool TrySelectAnimalFromClick(AnimalEntity& animal);  // false: it is dead
  void StartHarpoonAttack();
  void StopAutoAttackPublic();
  void DeselectOnly();

  Command<Ref<NetIdentity>, std::string> CmdAttackAnimal{this, &HarpoonAttackSystem::AttackAnimal};
  Command<std::string> CmdChangeSelectedHarpoon{this, &HarpoonAttackSystem::ChangeSelectedHarpoon};

  void AddTo(PlayerSavePayload& player) const override { player.selectedHarpoon = savedHarpoonId; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override { syncToOwnerOnly = true; }
  void OnStart() override;
  void OnUpdate() override;

 private:
  bool Reaches(const AnimalEntity& animal) const;
  void AttackAnimal(Connection& player, Ref<NetIdentity> target, std::string harpoonId);
  void ChangeSelectedHarpoon(std::string harpoonId);

  std::string ReadyHarpoon() const;  // the chosen one; none if there is none left
  void Aim(AnimalEntity* nextSelected, AnimalEntity* nextTarget);
  void ShowRings(AnimalEntity& animal) const;
  void KeepHunting();

  void ShowAccepted() { reloading.Begin(harpoonReload); }
  void ShowReloading(float remaining) { reloading.Begin(remaining); }
  void ShowOutOfRange();
  void ShowEquipmentChange();
  void ShowHarpoon(Vec3 from, Ref<NetIdentity> target, int damage);

  ToClient<> TargetServerAttackAccepted{this, &HarpoonAttackSystem::ShowAccepted};
  ToClient<float> TargetServerAttackCooldownRemaining{this, &HarpoonAttackSystem::ShowReloading};
  ToClient<> TargetServerAttackOutOfRange{this, &HarpoonAttackSystem::ShowOutOfRange};
  ToClient<> TargetShowEquipmentChangeCharge{this, &HarpoonAttackSystem::ShowEquipmentChange};
  ToObservers<Vec3, Ref<NetIdentity>, int> RpcShowHarpoon{this, &HarpoonAttackSystem::ShowHarpoon};

  Cooldown changing;  // on the server

  // On the owner's client. A dead animal stays the target until it is under water.
  Ref<AnimalEntity> selected, target;
  bool isHunting = false;
  Cooldown waiting, doubleClick, sinking;  // waiting: for an answer, or for another try
};
