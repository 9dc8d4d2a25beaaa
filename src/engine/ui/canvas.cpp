/*
 * Registers Canvas and CanvasGroup, lists their fields and works out how many pixels a canvas unit
 * takes on the screen. Both classes mostly hold settings.
 */
#include "engine/ui/canvas.h"

#include <cmath>

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

static const Registered<Canvas> canvas;
static const Registered<CanvasGroup> canvasGroup;

void Canvas::Fields(FieldVisitor& field) {
  field("order", order);
  field("takesPointer", takesPointer);
  field("referenceSize", referenceSize);
  field("match", match);
  field("scale", scale);
  field("insideSafeArea", insideSafeArea);
}

void Canvas::OnCreate() {
  if (!GetWorld().headless) Ui::Get();  // from now on there is something to draw and to click
}

bool Canvas::IsRoot() const {
  const Object* parent = GetObject().Parent();
  return !parent || !parent->GetAbove<Canvas>();
}

float Canvas::PixelsPerUnit() const {
  if (referenceSize.x <= 0 || referenceSize.y <= 0) return scale;
  const Vec2 screen = Input::Get().ScreenSize();
  // For a window of 3840 by 1080, a reference of 1920 by 1080 and a match of 0.5, this is 2^0.5 *
  // 1^0.5, about 1.41; a match of 0 gives 2, and 1 gives 1.
  return std::pow(screen.x / referenceSize.x, 1 - match) *
         std::pow(screen.y / referenceSize.y, match);
}

void CanvasGroup::Fields(FieldVisitor& field) {
  field("alpha", alpha);
  field("interactable", interactable);
  field("blocksPointer", blocksPointer);
}
