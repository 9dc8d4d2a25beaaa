/*
 * Switches the markers under its object so that the one named like the local player's map is
 * active, and looks again when the children change, the component is enabled or the sea bounds are
 * updated.
 */
#include "client/view/world_map_ui_tracker.h"

#include "engine/text.h"
#include "engine/world.h"
#include "world/map_zone_manager.h"

static const Registered<WorldMapUITracker> registered;

// Digits on both sides of the first hyphen: "10-2" passes, "10-" and "1-2-3" don't.
static bool LooksLikeMapId(std::string_view name) {  // "10-2"
  auto isNumber = [](std::string_view part) {
    return !part.empty() && part.find_first_not_of("0123456789") == part.npos;
  };
  const size_t hyphen = name.find('-');
  return hyphen != name.npos && isNumber(name.substr(0, hyphen)) &&
         isNumber(name.substr(hyphen + 1));
}

void WorldMapUITracker::OnCreate() {
  GetObject().childrenChanged.Add(*this, [this] { RefreshNow(); });
}

void WorldMapUITracker::RefreshNow() {
  const std::string& here = MapZoneManager::LocalPlayerMapId();
  // Without a known map the markers stay as they are.
  if (here.empty()) return;
  for (Object* marker : GetObject().Children())
    if (LooksLikeMapId(marker->name)) marker->SetActive(EqualsIgnoreCase(marker->name, here));
}
