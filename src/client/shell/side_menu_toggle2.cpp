/*
 * Restores the second bar's state from the settings at the start, shows or hides its panel
 * accordingly, and flips and saves the state at each click.
 */
#include "client/shell/side_menu_toggle.h"
#include "engine/fields.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

static const Registered<SideMenuToggle2> registered;

static constexpr char openKey[] = "menuja2_open";

void SideMenuToggle2::Fields(FieldVisitor& field) {
  field("menuPanel", menuPanel);
  field("toggleButton", toggleButton);
}

void SideMenuToggle2::OnStart() {
  // With nothing stored the bar starts open; a stored number other than 1 closes it.
  isOpen = GetWorld().settings.GetInt(openKey, 1) == 1;
  toggleButton->clicked.Add(*this, [this] { Toggle(); });
  ForceRefreshPanel();
}

void SideMenuToggle2::ForceRefreshPanel() { menuPanel->SetActive(isOpen); }

void SideMenuToggle2::Toggle() {
  isOpen = !isOpen;
  ForceRefreshPanel();
  GetWorld().settings.SetInt(openKey, isOpen);
  GetWorld().settings.Save();
}
