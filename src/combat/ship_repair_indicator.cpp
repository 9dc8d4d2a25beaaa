/*
 * Pulses a sign while the ship repairs itself and passes a click on it to the repair system.
 */
#include "combat/ship_repair_indicator.h"

#include <cmath>

#include "client/view/mobile_input.h"
#include "client/view/world_input.h"
#include "combat/ship_repair_system.h"
#include "engine/draw/camera.h"
#include "engine/draw/curve.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"

static constexpr float faintest = 0.3f;
static constexpr float pulsesPerSecond = 2;

bool ShipRepairIndicator::IsAt(Vec2 place) const {
  // A hidden sign can't be hit, nor one that doesn't exist yet.
  return sign && sign->IsEnabled() && sign->WorldBounds().Contains(Vec3(place));
}

void ShipRepairIndicator::OnLateUpdate() {
  auto& repair = *Get<ShipRepairSystem>();
  Show(repair.isRepairing);
  if (!repair.isRepairing) return;
  const double angle = GetWorld().time * pulsesPerSecond * 6.283185307;
  // Moves the sine from -1..1 to 0..1, so opacity swings between 0.3 and 1, twice a second.
  sign->SetTint({1, 1, 1, Lerp(faintest, 1, float(std::sin(angle) + 1) / 2)});

  const Camera* camera = Camera::Main();
  if (camera && MobileInput::PointerDown(0) && WorldInput::HasPointer() &&
      IsAt(camera->ScreenToWorld(MobileInput::PointerPosition()).XY()))
    repair.OnRepairClicked();
}
