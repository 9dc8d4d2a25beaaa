/*
 * Eases the scale towards a target that depends on the pointer and on whether the button is
 * usable.
 */
#include "client/shell/death_button_hover_scale.h"

#include <cmath>

#include "engine/ui/selectable.h"
#include "engine/world.h"

static const Registered<DeathButtonHoverScale> registered;

void DeathButtonHoverScale::OnEnable() {
  isHovered = isPressed = false;
  GetObject().SetLocalScale(baseScale);
}

void DeathButtonHoverScale::OnUpdate() {
  const auto* button = Get<Selectable>();
  const bool isUsable = !button || button->IsInteractable();
  const float factor = !isUsable ? 1 : isPressed ? pressedScale : isHovered ? hoverScale : 1;
  // The exponential keeps the pace alike at different frame rates: at speed 18, a frame of 1/60 s
  // covers about 26% of the remaining way.
  const float step = 1 - std::exp(-smoothSpeed * float(GetWorld().deltaTime));
  const Vec3 scale = GetObject().LocalScale();
  GetObject().SetLocalScale(scale + (baseScale * factor - scale) * step);
}
