/*
 * Shows and hides the world map by switching its canvas object on and off, and offers toggling,
 * opening and closing as named operations. The canvas is either set as a field or looked up by
 * name at the start. Without one, showing does nothing and the map counts as hidden.
 */
#include "client/view/world_map_toggle_ui.h"

#include "client/kit/window.h"
#include "engine/fields.h"
#include "engine/ui/operation.h"
#include "engine/world.h"

static const Registered<WorldMapToggleUI> registered;
static const OfferedOperation toggleMap("WorldMapToggleUI.ToggleWorldMap",
                                        &WorldMapToggleUI::ToggleWorldMap);
static const OfferedOperation openMap("WorldMapToggleUI.OpenWorldMap",
                                      &WorldMapToggleUI::OpenWorldMap);
static const OfferedOperation closeMap("WorldMapToggleUI.CloseWorldMap",
                                       &WorldMapToggleUI::CloseWorldMap);

void WorldMapToggleUI::Fields(FieldVisitor& field) {
  field("worldMapCanvas", worldMapCanvas);
  field("startClosed", startClosed);
  field("closeOnEscape", closeOnEscape);
}

void WorldMapToggleUI::OnStart() {
  if (!worldMapCanvas) worldMapCanvas = GetWorld().FindAny("WorldMapCanvas", true);
  if (worldMapCanvas) worldMapCanvas->GetOrAdd<Window>().closesOnEscape = closeOnEscape;
  // Has to come after the lookup, as closing has no effect while the canvas is unknown.
  if (startClosed) CloseWorldMap();
}

bool WorldMapToggleUI::IsWorldMapVisible() const {
  return worldMapCanvas && worldMapCanvas->IsActiveSelf();
}

void WorldMapToggleUI::SetWorldMapVisible(bool visible) {
  if (worldMapCanvas) worldMapCanvas->SetActive(visible);
}
