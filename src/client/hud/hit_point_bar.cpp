#include "client/hud/hit_point_bar.h"

#include <algorithm>
#include <cmath>

#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/numbers.h"
#include "engine/world.h"

static const Registered<HitPointBar> registered;

static constexpr double hintPeriod = 3, hintLength = 0.5;

// From red to green, each a fifth of the way from its neighbours.
static Color ColorOf(float fraction) {
  static constexpr Color colors[] = {{0.7f, 0.05f, 0, 0.45f}, {0.85f, 0.2f, 0, 0.45f},
                                     {0.95f, 0.5f, 0, 0.45f}, {0.95f, 0.8f, 0, 0.45f},
                                     {0.1f, 0.85f, 0, 0.45f}, {0, 1, 0.1f, 0.45f}};
  const float place = std::clamp(fraction, 0.f, 1.f) * 5;
  const int index = std::min(int(place), 4);
  const Color &low = colors[index], &high = colors[index + 1];
  const auto blend = [t = place - float(index)](float a, float b) { return a + (b - a) * t; };
  return {blend(low.r, high.r), blend(low.g, high.g), blend(low.b, high.b), low.a};
}

void HitPointBar::OnUpdate() {
  if (!bar) {
    Object* frame = GetWorld().FindActive("Hp");
    Object* picture = frame ? frame->Child("jeta") : nullptr;
    if (!picture) return;
    bar.Bind(*picture);
    text = frame->GetBelow<Text>();
    if (Object* repairButton = GetWorld().FindAny("riparimi")) hint = repairButton->Child("pulsim");
    if (!bar) return;
  }
  const auto& health = *Get<PlayerHealth>();
  const float fraction = float(health.hp) / float(std::max(+health.maxHp, 1));
  bar.Show(fraction, ColorOf(fraction));
  if (text) text->SetText(FormatGrouped(health.hp) + " / " + FormatGrouped(health.maxHp));
  if (hint) ShowHint(health);
}

void HitPointBar::ShowHint(const PlayerHealth& health) {
  const auto* repair = Get<ShipRepairSystem>();
  const double now = GetWorld().time;
  const bool isOfUse =
      health.hp < health.maxHp && !health.isDead && !(repair && repair->isRepairing);
  if (!isOfUse) damagedSince = now;
  hint->SetActive(isOfUse && std::fmod(now - damagedSince, hintPeriod) < hintLength);
}
