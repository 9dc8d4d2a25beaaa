/*
 * Announce sets the text and its time, and OnUpdate counts down only while the game can be seen,
 * so a loading screen uses up none of it.
 */
#include "world/map_notice.h"

#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "client/hud/top_of_view.h"
#include "client/kit/palette.h"
#include "client/shell/login_manager.h"
#include "engine/world.h"
#include "world/map_zone_manager.h"

void MapNotice::Announce(const MapZoneManager& ship) {
  const std::string& map = ship.currentMapId;
  text = map == "TropicalMap" ? "Tropical Map" : "Map " + map;
  // Zero means that arriving in the death zone shows nothing.
  secondsLeft = ship.IsInDeathZone() ? 0 : 2;
}

void MapNotice::OnUpdate() {
  if (secondsLeft <= 0 || !LoginManager::IsGameplayReady() ||
      LoginManager::IsLoginLoadingScreenVisible())
    return label.Hide();
  secondsLeft -= float(GetWorld().deltaTime);
  // Opaque until half a second is left, then fading: at 0.25 s the alpha is 0.5.
  label.Show(text, Palette::gold * Color{1, 1, 1, std::clamp(secondsLeft * 2, 0.f, 1.f)});
  const auto* lines = RewardNotificationUI::Instance();
  if (auto* place = label.Place(); place && lines) HangFromView(*place, lines->End() + 30);
}
