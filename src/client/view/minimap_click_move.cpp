/*
 * Moves the camera to the point of the sea that has the same relative place as the pointer in the
 * minimap's box. It does nothing before UpdateSeaBounds has supplied the sea.
 */
#include "client/view/minimap_click_move.h"

#include "client/shell/ui_configurator.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "engine/ui/rect_transform.h"
#include "engine/world.h"

static const Registered<MinimapClickMove> registered;

void MinimapClickMove::LookAt(Vec2 screen) const {
  auto* camera = GetWorld().FindFirst<CameraWASD_ReturnToShip>();
  if (UIConfigurator::IsActive() || !camera || !seaBounds) return;
  const auto& minimap = *Get<RectTransform>();
  const Rect box = minimap.Box();
  const Vec2 at = minimap.ToLocal(screen) - box.Min();
  // Points outside the box are ignored, not moved to its edge.
  if (at.x < 0 || at.y < 0 || at.x >= box.width || at.y >= box.height) return;
  const Bounds sea = seaBounds->WorldBounds();
  camera->JumpTo(
      Rect::Between(sea.Min().XY(), sea.Max().XY()).At({at.x / box.width, at.y / box.height}),
      true);
}
