/*
 * Puts an element's pivot below the middle of the view's upper edge, scaling the distance with the
 * screen: 96 becomes 128 pixels at a height of 1440.
 */
#include "client/hud/top_of_view.h"

#include "client/view/viewport_frame_controller.h"
#include "engine/input.h"
#include "engine/ui/rect_transform.h"

void HangFromView(RectTransform& element, float distance) {
  const Rect view = ViewportFrameController::GetViewportPixelBounds();
  element.SetScreenPosition(
      {view.Center().x, view.Max().y - distance * Input::Get().ScreenSize().y / 1080});
}
