/*
 * Shows or hides a bar of the HUD and stores its state under the settings key that the derived
 * class passes. OnStart reads the state before the first refresh; a click goes through
 * OnToggleClicked, which a derived class can restrict.
 */
#include "client/shell/side_menu_toggle.h"

#include "client/shell/player_death_ui_manager.h"
#include "engine/fields.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

static const Registered<SideMenuToggle> first;
static const Registered<SideMenuToggle2> second;

void BarToggle::Fields(FieldVisitor& field) {
  field("menuPanel", menuPanel);
  field("toggleButton", toggleButton);
}

void BarToggle::OnStart() {
  // With nothing stored, the present isOpen counts, so a call of Open or Close before the start
  // serves as the default.
  isOpen = GetWorld().settings.GetInt(settingsKey, isOpen) == 1;
  toggleButton->clicked.Add(*this, [this] { OnToggleClicked(); });
  ForceRefreshPanel();
}

void BarToggle::ForceRefreshPanel() { menuPanel->SetActive(isOpen); }

void BarToggle::Toggle() {
  isOpen = !isOpen;
  ForceRefreshPanel();
  // Stored here and not in Open or Close, whose effect therefore doesn't outlast a restart by
  // itself.
  GetWorld().settings.SetInt(settingsKey, isOpen);
  GetWorld().settings.Save();
}

void SideMenuToggle2::OnToggleClicked() {
  // Holds back clicks alone; a direct call of Toggle still works while the player is dead.
  if (!PlayerDeathUIManager::IsDead()) Toggle();
}
