#include "client/shell/side_menu_toggle.h"

#include "engine/fields.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

static const Registered<SideMenuToggle> registered;

static constexpr char openKey[] = "menuja_open";

void SideMenuToggle::Fields(FieldVisitor& field) {
  field("menuPanel", menuPanel);
  field("toggleButton", toggleButton);
}

void SideMenuToggle::OnStart() {
  isOpen = GetWorld().settings.GetInt(openKey) == 1;
  toggleButton->clicked.Add(*this, [this] { Toggle(); });
  ForceRefreshPanel();
}

void SideMenuToggle::ForceRefreshPanel() { menuPanel->SetActive(isOpen); }

void SideMenuToggle::Toggle() {
  isOpen = !isOpen;
  ForceRefreshPanel();
  GetWorld().settings.SetInt(openKey, isOpen);
  GetWorld().settings.Save();
}
