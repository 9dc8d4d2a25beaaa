/*
 * Reads the remembered harpoon from HarpoonAttackSystem and hands a new choice back to it as a
 * command; nothing is stored here.
 */
#include "client/hud/harpoon_selection_ui.h"

#include "combat/harpoon_attack_system.h"
#include "engine/object.h"

const std::string& HarpoonSelectionUI::Remembered() const {
  return Get<HarpoonAttackSystem>()->savedHarpoonId;
}
void HarpoonSelectionUI::Remember(const std::string& harpoonId) {
  Get<HarpoonAttackSystem>()->CmdChangeSelectedHarpoon(harpoonId);
}
