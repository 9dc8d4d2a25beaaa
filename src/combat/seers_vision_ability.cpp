#include "combat/seers_vision_ability.h"

#include "client/view/local_vision_fog_overlay.h"
#include "engine/world.h"

static const Registered<SeersVisionAbility> registered;

void SeersVisionAbility::OnLocalPlayerStart() {
  if (!GetWorld().headless) GetObject().GetOrAdd<LocalVisionFogOverlay>();
}
