/*
 * Lays the edge bars over the game's view in each late update, as thick as the player's setting
 * says. They show only while border scrolling is on and the camera has a ship to follow.
 */
#include "client/view/border_scroll_arrows.h"

#include "client/shell/game_keybinds.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/ui/canvas.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

static const Registered<BorderScrollArrows> registered;

void BorderScrollArrows::OnCreate() { FindPart(*this, "View", view); }

void BorderScrollArrows::OnLateUpdate() {
  const GameKeybinds& settings = GameKeybinds::Get();
  const auto* camera = GetWorld().FindFirst<CameraWASD_ReturnToShip>();
  const bool isShown = settings.BorderScrollEnabled && camera && camera->follow;
  // Only the canvas is switched off, so this update keeps running and can show the bars again.
  Get<Canvas>()->SetEnabled(isShown);
  if (!isShown) return;
  const Rect bounds = ViewportFrameController::GetViewportPixelBounds();
  view->SetAnchoredPosition(bounds.Min());
  view->SetSizeDelta(bounds.Size());
  for (Object* edge : view->GetObject().Children()) {
    auto& bar = *edge->Get<RectTransform>();
    // Equal anchors in x mean that the bar stretches along y; there its size of 0 adds nothing to
    // the stretch, and the thickness goes into x.
    const bool isUpright = bar.AnchorMin().x == bar.AnchorMax().x;
    const auto thickness = float(settings.BorderScrollThickness);
    bar.SetSizeDelta(isUpright ? Vec2{thickness, 0} : Vec2{0, thickness});
  }
}
