/*
 * Looks for its HUD pieces by name until the picture is there, then writes the ship's hit points
 * into bar and text each frame. The hint blinks by a time stamp that moves along while a repair is
 * of no use, so the blinking starts anew with the next damage.
 */
#include "client/hud/hit_point_bar.h"

#include <algorithm>
#include <cmath>

#include "client/view/player_world_health_bar.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/numbers.h"
#include "engine/world.h"

static const Registered<HitPointBar> registered;

static constexpr double hintPeriod = 3, hintLength = 0.5;

static Color ColorOf(float fraction) {
  return PlayerWorldHealthBar::GetHealthColor(fraction) * Color{1, 1, 1, 0.45f};
}

void HitPointBar::OnUpdate() {
  // Text and hint are looked up only in the frame that finds the picture, and may stay null; the
  // bar is what the rest relies on.
  if (!bar) {
    Object* frame = GetWorld().FindActive("Hp");
    Object* picture = frame ? frame->Child("jeta") : nullptr;
    if (!picture) return;
    bar = FillBar::On(*picture);
    text = frame->GetBelow<Text>();
    if (Object* repairButton = GetWorld().FindAny("riparimi")) hint = repairButton->Child("pulsim");
  }
  const auto& health = *Get<PlayerHealth>();
  // The divisor is at least 1, so a maximum of 0 doesn't divide by zero.
  const float fraction = float(health.hp) / float(std::max(+health.maxHp, 1));
  bar->Show(fraction, ColorOf(fraction));
  if (text) text->SetText(FormatGrouped(health.hp) + " / " + FormatGrouped(health.maxHp));
  if (hint) ShowHint(health);
}

void HitPointBar::ShowHint(const PlayerHealth& health) {
  const auto* repair = Get<ShipRepairSystem>();
  const double now = GetWorld().time;
  const bool isOfUse =
      health.hp < health.maxHp && !health.isDead && !(repair && repair->isRepairing);
  if (!isOfUse) damagedSince = now;
  // With damagedSince at 10, the hint shows from 10 to 10.5 seconds, then from 13 to 13.5.
  hint->SetActive(isOfUse && std::fmod(now - damagedSince, hintPeriod) < hintLength);
}
