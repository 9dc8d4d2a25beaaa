#include "client/view/world_map_toggle_ui.h"

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/operation.h"
#include "engine/world.h"
#include "net/net_client.h"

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
  if (startClosed) CloseWorldMap();
  NetClient::Current().disconnected.Add(*this, [this](auto&) { CloseWorldMap(); });
}

void WorldMapToggleUI::OnUpdate() {
  if (closeOnEscape && Input::Get().WentDown(Key::Escape) && IsWorldMapVisible()) CloseWorldMap();
}

bool WorldMapToggleUI::IsWorldMapVisible() const {
  return worldMapCanvas && worldMapCanvas->IsActiveSelf();
}

void WorldMapToggleUI::SetWorldMapVisible(bool visible) {
  if (worldMapCanvas) worldMapCanvas->SetActive(visible);
}
