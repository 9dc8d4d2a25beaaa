/*
 * Runs the owner's side of the harpoon hunt and shows everybody's throws. Clicks and the attack
 * order set selected and target through Aim, which also redraws the rings. While isHunting is set,
 * OnUpdate asks the server for one throw after another, and the answers set the cooldowns that
 * hold back the next request.
 */
#include "client/hud/harpoon_selection_ui.h"
#include "client/shell/login_manager.h"
#include "combat/fire_control.h"
#include "combat/harpoon_attack_system.h"
#include "combat/harpoon_projectile.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/world.h"
#include "npc/animal_entity.h"
#include "npc/npc_selection_ring.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"

static constexpr double doubleClickTime = 0.4, sinkingTime = 2.5;
static constexpr double answerTime = 0.05, rangeRetry = 0.15;

void HarpoonAttackSystem::OnStart() {
  if (!IsLocalPlayer() || GetWorld().headless) SetEnabled(false);
}

std::string HarpoonAttackSystem::ReadyHarpoon() const {
  const auto* supply = Get<HarpoonSelectionUI>();
  const bool isReady = supply && Get<PlayerInventory>()->HasHarpoon(supply->Chosen());
  return isReady ? supply->Chosen() : "";
}

void HarpoonAttackSystem::OnUpdate() {
  if (!IsClientReady() || Get<PlayerHealth>()->isDead) return;
  // Ends the hunt when the target is gone or dead, so that KeepHunting can rely on having one. A
  // dead one stays the target for sinkingTime.
  if (isHunting && (!target || target->hp <= 0)) {
    isHunting = false;
    sinking.Begin(sinkingTime);
  }
  if (target && !isHunting && !sinking.IsRunning())
    Aim(selected == target ? nullptr : selected.Get(), nullptr);
  // An animal that is only selected is dropped as soon as it is dead, without the wait.
  if (selected && selected != target && selected->hp <= 0) Aim(nullptr, target.Get());
  if (isHunting) KeepHunting();
}

void HarpoonAttackSystem::KeepHunting() {
  const std::string harpoonId = ReadyHarpoon();
  if (harpoonId.empty() || !Reaches(*target)) return StopAutoAttackPublic();
  // The order matters: waiting begins only once the harpoon is loaded. It then spaces the requests
  // 0.05 seconds apart until an answer starts reloading.
  if (reloading.IsRunning() || !waiting.TryBegin(answerTime)) return;
  CmdAttackAnimal(*target->Identity(), harpoonId);
}

bool HarpoonAttackSystem::TrySelectAnimalFromClick(AnimalEntity& animal) {
  if (animal.isDead || animal.hp <= 0) return false;
  if (selected != &animal) {
    doubleClick = {};
    Aim(&animal, target.Get());
    Get<NpcClickAttack>()->DeselectOnly();
  } else if (doubleClick.IsRunning()) {
    doubleClick = {};
    StartHarpoonAttack();
  } else {
    doubleClick.Begin(doubleClickTime);
  }
  return true;
}

void HarpoonAttackSystem::StartHarpoonAttack() {
  auto& control = *Get<FireControl>();
  if (ReadyHarpoon().empty()) return control.Warn("You don't have harpoons");
  if (!selected || selected->hp <= 0) return;
  if (!Reaches(*selected)) return control.Warn(FireControl::outOfRange);
  // Another order against the same animal leaves the running hunt as it is.
  if (isHunting && target == selected) return;
  if (auto* login = GetWorld().FindFirst<LoginManager>()) login->CancelLogout();
  // The cannons stop before the hunt begins, as the two must not run together.
  Get<NpcClickAttack>()->StopAutoAttackPublic();
  Aim(selected.Get(), selected.Get());
  isHunting = true;
}

void HarpoonAttackSystem::StopAutoAttackPublic() {
  isHunting = false;
  Aim(selected.Get(), nullptr);
}

void HarpoonAttackSystem::DeselectOnly() { Aim(nullptr, target.Get()); }

void HarpoonAttackSystem::Aim(AnimalEntity* nextSelected, AnimalEntity* nextTarget) {
  // Remembers the old and new animals before the fields change, so that those which lose their
  // mark are redrawn too. One that appears twice is just drawn again.
  const Ref<AnimalEntity> marked[] = {selected, target, nextSelected, nextTarget};
  selected = nextSelected;
  target = nextTarget;
  for (const auto& animal : marked)
    if (animal) ShowRings(*animal);
}

void HarpoonAttackSystem::ShowRings(AnimalEntity& animal) const {
  auto* rings = animal.Get<NpcSelectionRing>();
  if (!rings) return;
  rings->HideAll();
  if (target == &animal)
    rings->ShowAttackRing();
  else if (selected == &animal)
    rings->ShowSelectRing();
}

// Replaces the short wait with a longer one. The hunt itself goes on until KeepHunting finds the
// animal out of reach.
void HarpoonAttackSystem::ShowOutOfRange() { waiting.Begin(rangeRetry); }

void HarpoonAttackSystem::ShowEquipmentChange() {
  Get<NpcClickAttack>()->StartEquipmentChangeCharge();
}

void HarpoonAttackSystem::ShowHarpoon(Vec3 from, Ref<NetIdentity> animal, int) {
  if (!animal || !MapZoneManager::ShouldShowObjectForLocalMap(Get<MapZoneManager>()->currentMapId))
    return;
  // On the owner's screen the harpoon starts from where the ship is there, not from the place the
  // server sent.
  if (IsLocalPlayer()) from = GetObject().Position();
  // With damage 0 the shot shows blood but no number.
  HarpoonProjectile::SpawnHarpoonTracking(from, animal->GetObject(), 0, {}, true);
}
