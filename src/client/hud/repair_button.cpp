/*
 * Joins a button and a key to the ship's repair system. Both only call OnRepairClicked; what is
 * seen and heard follows isRepairing, which OnUpdate compares with isShown. A change goes through
 * Show, which also notes the time that the clock counts from. Without the scene's bar the key, the
 * sounds and the notice still work.
 */
#include "client/hud/repair_button.h"

#include <cmath>

#include "client/hud/reward_notification_ui.h"
#include "client/kit/element.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/settings_menu.h"
#include "client/view/world_input.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static constexpr Color busy{0.5f, 0.5f, 0.5f, 0.7f};

void RepairButton::OnStart() {
  Object* bar = GetWorld().FindInScene("menuja");
  if (!bar) return;
  const Element element(bar->Child("riparimi"));
  element.Click(*this, [this] { Get<ShipRepairSystem>()->OnRepairClicked(); });
  button = element.Get<Image>();
  frame = element("riparimi1").Get();
  clock = element("riparimi2").Get<Image>();
}

void RepairButton::OnUpdate() {
  auto& repair = *Get<ShipRepairSystem>();
  if (WorldInput::WentDown(GameKeybinds::Get().Repair)) repair.OnRepairClicked();
  if (isShown != repair.isRepairing) Show(repair.isRepairing);
  if (!isShown || !clock) return;
  const double interval = repair.TickInterval();
  // With a gain every 4 seconds, 5 seconds after the start leave a remainder of 1, so the clock
  // stands at 0.75 and runs down to the next gain.
  clock->fill = 1 - float(std::fmod(GetWorld().time - began, interval) / interval);
}

void RepairButton::OnDestroy() {
  // The settings menu plays the sound, so it has to be stopped from here.
  if (isShown) Show(false);
}

void RepairButton::Show(bool isRepairing) {
  // This has to come before `began` is set anew: it still holds the start of the repair, and only
  // a hit after that counts.
  if (!isRepairing && Get<PlayerHealth>()->lastDamagedTime > began)
    RewardNotificationUI::ShowLine("A hit has stopped the repair.");
  isShown = isRepairing;
  began = GetWorld().time;
  if (auto* sounds = GetWorld().FindFirst<SettingsMenu>())
    isRepairing ? sounds->PlayRepairSound() : sounds->StopRepairSound();
  if (!button) return;
  button->color = isRepairing ? busy : Color{};
  frame->SetActive(isRepairing);
  clock->GetObject().SetActive(isRepairing);
}
