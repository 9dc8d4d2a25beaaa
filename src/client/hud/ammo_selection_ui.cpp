/*
 * Offers four kinds of cannon ammunition through WeaponSupply and leaves the remembered choice to
 * NpcClickAttack, which is read by Remembered and changed by Remember.
 */
#include "client/hud/ammo_selection_ui.h"

#include "client/hud/ammo_hotbar.h"
#include "client/hud/harpoon_selection_ui.h"
#include "combat/npc_click_attack.h"
#include "engine/object.h"

AmmoSelectionUI::AmmoSelectionUI()
    : WeaponSupply({"ammo_hollow", "ammo_explosive", "ammo_flares", "ammo_repair_l1"}) {}

void AmmoSelectionUI::OnCreate() {
  // The hotbar fetches both selections from its own object, so all three have to sit together.
  GetObject().GetOrAdd<HarpoonSelectionUI>();
  GetObject().GetOrAdd<AmmoHotbar>();
}

const std::string& AmmoSelectionUI::Remembered() const {
  return Get<NpcClickAttack>()->savedAmmoId;
}
void AmmoSelectionUI::Remember(const std::string& ammoId) {
  Get<NpcClickAttack>()->CmdChangeSelectedAmmo(ammoId);
}
