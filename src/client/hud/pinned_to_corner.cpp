/*
 * Takes the scene's position as pixels of a screen 1080 high and turns it into the parent's units
 * each frame, which cancels the HUD's scale.
 */
#include "client/hud/pinned_to_corner.h"

#include "client/hud/menu_bar.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/input.h"
#include "engine/object.h"
#include "engine/ui/rect_transform.h"

static const Registered<PinnedToCorner> registered;

void PinnedToCorner::OnStart() { distance = Get<RectTransform>()->AnchoredPosition(); }

void PinnedToCorner::OnUpdate() {
  const float pixelsPerUnit = RectFrame::Of(*GetObject().Parent()).toScreen.y.Length();
  const float screen = Input::Get().ScreenSize().y;
  Vec2 pixels = distance * (screen / 1080);
  const float usualBar = screen * ViewportFrameController::menuBarHeight;
  // Only an element below its anchor moves, by what the bar has grown: from 60 to 90 pixels, it
  // goes down 30.
  if (distance.y < 0) pixels.y -= MenuBar::Height() - usualBar;
  Get<RectTransform>()->SetAnchoredPosition(pixels / pixelsPerUnit);
}
