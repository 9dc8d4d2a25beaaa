/*
 * Shows one reusable marker on the clicked cell and tints it by whether the ship can go there.
 * OnStart creates the marker hidden; OnUpdate reads the same presses as LocalShipClickInput and
 * asks it whether a target lies under the pointer. Show then moves and colours the marker and
 * starts the timer that hides it again.
 */
#include "client/view/local_click_tile_highlight.h"

#include "client/shell/game_keybinds.h"
#include "client/shell/settings_menu.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/local_ship_click_input.h"
#include "client/view/mobile_input.h"
#include "client/view/world_input.h"
#include "engine/colliders.h"
#include "engine/draw/camera.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/log.h"
#include "engine/world.h"
#include "npc/glitter_entity.h"
#include "world/edge_spawn_safety.h"
#include "world/ship_route_move.h"

static const Registered<LocalClickTileHighlight> registered;

void LocalClickTileHighlight::Fields(FieldVisitor& field) {
  field("highlightTemplate", highlightTemplate);
  field("highlightSortingOrder", highlightSortingOrder);
  field("glitterHighlightSortingOrder", glitterHighlightSortingOrder);
  field("visibleSeconds", visibleSeconds);
  field("validClickColor", validClickColor);
  field("invalidClickColor", invalidClickColor);
}

void LocalClickTileHighlight::OnStart() {
  World& world = GetWorld();
  // Runs only for the local player's ship in a world that isn't headless; elsewhere no marker is
  // created.
  if (!IsLocalPlayer() || world.headless) return SetEnabled(false);
  if (auto* settings = world.FindFirst<SettingsMenu>()) settings->ForceApplyAllSettings();
  grid = world.FindFirst<Grid>();
  const Object* marker = world.Template(highlightTemplate);
  if (!grid || !marker) {
    LogError("No marker for clicks: the grid or the template \"", highlightTemplate,
             "\" is missing");
    return SetEnabled(false);
  }
  highlight = world.Instantiate(*marker).Get<SpriteRenderer>();
  Hide();
}

void LocalClickTileHighlight::OnDisable() {
  // There is no marker if OnStart gave up early.
  if (highlight) GetWorld().Destroy(&highlight->GetObject());
}

void LocalClickTileHighlight::OnUpdate() {
  const Input& input = Input::Get();
  const bool isPrimary = MobileInput::PointerDown(0);
  const bool isRight = !MobileInput::HasTouch() && input.WentDown(Key::Mouse1);
  const bool isForced = WorldInput::WentDown(GameKeybinds::Get().ForceMove);
  const Camera* camera = Camera::Main();
  if ((!isPrimary && !isRight && !isForced) || !camera || !WorldInput::HasPointer()) return;
  // In the border scroll zone a left press or the force key sets no mark, but a right click still
  // does.
  if (!isRight && CameraWASD_ReturnToShip::IsMouseInBorderScrollZone()) return;

  const Vec2 place = camera->ScreenToWorld(MobileInput::PointerPosition()).XY();
  const bool isControl = input.IsHeld(Key::LeftControl) || input.IsHeld(Key::RightControl);
  // A plain left click on a target doesn't move the ship, so an older mark goes away too. Control,
  // the force key or a right click alone skip this test, as they order a move regardless of the
  // target.
  if (isPrimary && !isControl && !isForced && Get<LocalShipClickInput>()->FindTarget(place))
    return Hide();
  Show(place);
}

void LocalClickTileHighlight::Show(Vec2 place) {
  if (!highlight) return;
  const Cell cell = grid->At(place);
  highlight->SetOrder(IsOnGlitter(place) ? glitterHighlightSortingOrder : highlightSortingOrder);
  highlight->SetTint(IsInvalidMoveClick(place, cell) ? invalidClickColor : validClickColor);
  highlight->GetObject().SetPosition(Vec3(grid->Center(cell)));
  highlight->GetObject().SetActive(true);
  // The timer of the previous click must not hide the new mark. With 1 second, a second click
  // after 0.8 would otherwise lose its mark after 0.2.
  hiding.Stop();
  if (visibleSeconds > 0) hiding = After(visibleSeconds, [this] { Hide(); });
}

void LocalClickTileHighlight::Hide() {
  hiding.Stop();
  if (highlight) highlight->GetObject().SetActive(false);
}

bool LocalClickTileHighlight::IsInvalidMoveClick(Vec2 place, Cell cell) const {
  // Blocking is tested for the whole cell, the sea's bounds for the exact point.
  return EdgeSpawnSafety::IsBlocked(grid.Get(), cell) ||
         !Get<ShipRouteMove>()->IsWorldPointInsideSeaBounds(place);
}

bool LocalClickTileHighlight::IsOnGlitter(Vec2 place) const {
  const auto* clicks = Get<LocalShipClickInput>();
  const Collider* hit = clicks ? FindColliderAt(place, clicks->NpcLayers()) : nullptr;
  const auto* glitter = hit ? hit->GetObject().GetAbove<GlitterEntity>() : nullptr;
  const auto* picture = glitter ? glitter->Get<SpriteRenderer>() : nullptr;
  // Flotsam whose picture is switched off doesn't count; without a picture on the same object it
  // does.
  return glitter && (!picture || picture->IsEnabled());
}
