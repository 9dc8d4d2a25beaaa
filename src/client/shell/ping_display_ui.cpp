/*
 * Shows the measured delay at a fixed interval while the player is in the world. Visibility
 * depends on both the caller's wish and the saved preference.
 */
#include "client/shell/ping_display_ui.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "net/net_client.h"

static const Registered<PingDisplayUI> registered;
static constexpr char preferenceKey[] = "ui_show_ping";

void PingDisplayUI::Fields(FieldVisitor& field) {
  field("pingText", pingText);
  field("refreshInterval", refreshInterval);
  field("showOneWayLatency", showOneWayLatency);
}

bool PingDisplayUI::IsEnabledByPreference() {
  return World::Current().settings.GetInt(preferenceKey) == 1;
}

void PingDisplayUI::SetVisibleWhenInGame(bool visible) {
  auto* display = World::Current().FindFirst<PingDisplayUI>(true);
  if (!display) return;
  // A caller can hide the display at any time, but can show it only if the preference is 1.
  const bool isShown = visible && IsEnabledByPreference();
  display->GetObject().SetActive(isShown);
  if (Object* holder = display->GetObject().Parent()) holder->SetActive(isShown);
}

void PingDisplayUI::SetPlayerPreference(bool enabled) {
  KeyValueStore& settings = World::Current().settings;
  settings.SetInt(preferenceKey, enabled);
  settings.Save();
  // The preference is stored beforehand, because SetVisibleWhenInGame reads it back.
  SetVisibleWhenInGame(enabled && IsClientReady() && LocalPlayer());
}

void PingDisplayUI::OnUpdate() {
  // OnEnable clears this cooldown, so a display that has just been shown refreshes without delay.
  if (!refresh.TryBegin(refreshInterval)) return;
  Text* text = pingText ? pingText.Get() : GetObject().GetBelow<Text>(true);
  if (!text) return;
  const bool isPlaying = IsClientReady() && LocalPlayer();
  text->SetEnabled(isPlaying);
  if (!isPlaying) return;
  // Half the round trip stands for one way: 0.08 seconds give 40 ms, or 80 ms for the whole trip.
  const double delay = NetClient::Current().RoundTripTime() * (showOneWayLatency ? 500 : 1000);
  text->SetText(Format("Ping: {0}ms", std::max(0, RoundHalfEven(delay))));
}
