/*
 * Shows the cannon sign from the first volley until it is hidden, dark at each volley and then
 * brightening.
 */
#include "combat/ship_cannon_indicator.h"

#include <algorithm>

#include "engine/draw/curve.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"

static constexpr double flashTime = 0.2;

void ShipCannonIndicator::ShowCannonFlash() {
  isShown = true;
  lastVolley = GetWorld().time;
}

void ShipCannonIndicator::HideCannon() { isShown = false; }

void ShipCannonIndicator::OnLateUpdate() {
  Show(isShown);
  if (!isShown) return;
  // 0.1 s after a volley gives 0.5, halfway back to the default colour; from 0.2 s on it stays
  // there.
  const auto age = float((GetWorld().time - lastVolley) / flashTime);
  sign->SetTint(Lerp(Color{0.4f, 0.4f, 0.4f}, Color{}, std::min(age, 1.f)));
}
