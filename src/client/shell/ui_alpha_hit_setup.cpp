/*
 * Once at start, gives every image without a press, click or drag receiver at or above it an alpha
 * threshold, so its clear pixels let the pointer through.
 */
#include "client/shell/ui_alpha_hit_setup.h"

#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"
#include "engine/world.h"

static const Registered<UIAlphaHitSetup> registered;

static bool FeelsPointer(const Object& object) {
  return object.GetAbove<PressReceiver>() || object.GetAbove<ClickReceiver>() ||
         object.GetAbove<DragReceiver>();
}

void UIAlphaHitSetup::OnStart() {
  GetWorld().ForEach<Image>(
      [](Image& image) {
        if (!FeelsPointer(image.GetObject())) image.alphaThreshold = 0.1f;
      },
      true);
}
