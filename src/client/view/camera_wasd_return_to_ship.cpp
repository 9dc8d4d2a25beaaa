/*
 * Keeps the camera either on the own ship or free. OnUpdate finds the ship and turns keys,
 * joystick and edge scrolling into movement, which sets the camera free; OnLateUpdate brings it to
 * the ship while it is not free. Both place it through MoveTo, which takes the depth from the
 * offset and has ClampCamera fit zoom and position to the sea. ReturnToShip ends the free state
 * and holds the camera right on the ship for some frames.
 */
#include "client/view/camera_wasd_return_to_ship.h"

#include <algorithm>
#include <cmath>

#include "client/shell/game_keybinds.h"
#include "client/shell/player_death_ui_manager.h"
#include "client/shell/settings_menu.h"
#include "client/view/mobile_hud_controls.h"
#include "client/view/mobile_input.h"
#include "client/view/viewport_frame_controller.h"
#include "client/view/world_input.h"
#include "combat/player_health.h"
#include "engine/colliders.h"
#include "engine/draw/camera.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "world/ship_route_move.h"

static const Registered<CameraWASD_ReturnToShip> registered;
static const OfferedOperation focusShip("CameraWASD_ReturnToShip.FocusShipFromMobile",
                                        &CameraWASD_ReturnToShip::FocusShipFromMobile);

static constexpr float longestFrame = 0.1f;  // seconds; a hitch does not fling the view away
// In world units. Within this distance of a resting ship the camera eases towards it; from farther
// away it jumps.
static constexpr float glideDistance = 0.5f;
// A limit no larger than this is ignored, so a sea of hardly any size cannot shrink the view to
// nothing.
static constexpr float leastHalfHeight = 0.1f;
// So far inwards reaches what lies over the view, with room for half a ship; in pixels of a screen
// 1080 high. A ship at the sea's edge comes no nearer to the view's.
static constexpr Vec2 coveredByMenus{370, 200};
static constexpr Color freeColor{106 / 255.f, 106 / 255.f, 106 / 255.f, 1};

void CameraWASD_ReturnToShip::Fields(FieldVisitor& field) {
  field("offset", offset);
  field("smoothTime", smoothTime);
}

void CameraWASD_ReturnToShip::OnStart() {
  Object& object = GetObject();
  camera = Get<Camera>();
  object.GetOrAdd<SettingsMenu>();
  object.GetOrAdd<ViewportFrameController>();
  if (Input::Get().IsMobile() && !GetWorld().FindFirst<MobileHudControls>())
    object.Add<MobileHudControls>();
  if (Object* focus = GetWorld().FindInScene("focusanije")) {
    focusPicture = focus->Get<Image>();
    if (focusPicture) focusPicture->alphaThreshold = 0.1f;
    auto& button = focus->GetOrAdd<Button>();
    button.tinted = false;
    // Handlers already on the button go first: a second toggle on the same click would undo this
    // one.
    button.clicked.RemoveAll();
    button.clicked.Add(*this, [this] { ToggleFocus(); });
  }
}

void CameraWASD_ReturnToShip::OnUpdate() {
  FindShip();
  // The ship is looked for even while the player is dead, but neither keys nor the pointer move
  // the view then.
  if (PlayerDeathUIManager::IsDead()) return;
  if (WorldInput::WentDown(GameKeybinds::Get().Focus)) ToggleFocus();
  Roam(WantedMovement());
  if (focusPicture) focusPicture->color = isFree ? freeColor : Color();
}

void CameraWASD_ReturnToShip::FindShip() {
  // Runs on each update until there is a local player; once follow is set, the search is over.
  if (follow || !LocalPlayer()) return;
  follow = LocalPlayer()->GetObject();
  mover = follow->Get<ShipRouteMove>();
  ReturnToShip(10);
}

Vec2 CameraWASD_ReturnToShip::WantedMovement() const {
  const GameKeybinds& keys = GameKeybinds::Get();
  // Opposite keys cancel each other: right and left held together give 1 - 1 = 0.
  Vec2 movement{float(WorldInput::IsHeld(keys.MoveRight) - WorldInput::IsHeld(keys.MoveLeft)),
                float(WorldInput::IsHeld(keys.MoveUp) - WorldInput::IsHeld(keys.MoveDown))};
  const Vec2 joystick = MobileHudControls::CameraMove();
  // A squared length of 0.01 is a deflection of 0.1; anything up to that counts as a stick at
  // rest.
  if (joystick.SquaredLength() > 0.01f && WorldInput::HasKeys()) movement += joystick;
  if (keys.BorderScrollEnabled && follow && MobileInput::PointerHeld(0) && WorldInput::HasPointer())
    movement += BorderUnderPointer();
  return movement;
}

// Towards the edge of the view that the pointer is at.
Vec2 CameraWASD_ReturnToShip::BorderUnderPointer() const {
  const Rect view = ViewportFrameController::GetViewportPixelBounds();
  const Vec2 pointer = MobileInput::PointerPosition();
  const Vec2 low = pointer - view.Min(), high = view.Max() - pointer;
  const auto thickness = float(GameKeybinds::Get().BorderScrollThickness);
  // With a thickness of 20 and a view from x = 100 to 900, a pointer at 110 gives -1 and one at
  // 890 gives 1. A pointer outside the view gives 0.
  auto side = [&](float fromLow, float fromHigh) {
    if (fromLow >= 0 && fromLow <= thickness) return -1.f;
    return fromHigh >= 0 && fromHigh <= thickness ? 1.f : 0.f;
  };
  // Each axis counts only while the pointer is inside the view along the other one. In a corner
  // both count, and the view moves diagonally.
  return {low.y > 0 && high.y > 0 ? side(low.x, high.x) : 0,
          low.x > 0 && high.x > 0 ? side(low.y, high.y) : 0};
}

bool CameraWASD_ReturnToShip::IsMouseInBorderScrollZone() {
  const auto* controller = World::Current().FindFirst<CameraWASD_ReturnToShip>();
  return controller && controller->follow && GameKeybinds::Get().BorderScrollEnabled &&
         controller->BorderUnderPointer() != Vec2();
}

void CameraWASD_ReturnToShip::Roam(Vec2 movement) {
  if (movement == Vec2()) return;
  isFree = true;
  const float length = movement.Length();
  if (length <= 1e-5f) return;
  const GameKeybinds& keys = GameKeybinds::Get();
  // With border scrolling on, the faster of the two speeds holds for keys and joystick, too.
  const float speed = keys.BorderScrollEnabled ? std::max(keys.FreeCamSpeed, keys.BorderScrollSpeed)
                                               : keys.FreeCamSpeed;
  const float seconds = std::min(float(GetWorld().deltaTime), longestFrame);
  // Dividing by the length leaves only the direction, so diagonals are no faster and a stick
  // pushed halfway moves at full speed.
  MoveTo(GetObject().Position().XY() + movement / length * (speed * seconds));
}

// With keepFree false, the next late update takes the camera back to the ship, if there is one.
void CameraWASD_ReturnToShip::JumpTo(Vec2 place, bool keepFree) {
  isFree = keepFree;
  MoveTo(place);
}

void CameraWASD_ReturnToShip::ToggleFocus() { isFree ? ReturnToShip(3) : void(isFree = true); }
void CameraWASD_ReturnToShip::FocusShipFromMobile() { ReturnToShip(3); }
void CameraWASD_ReturnToShip::OnRespawnSnap() { ReturnToShip(5); }
// The collider passed in is not needed, as ClampCamera asks the ship's mover for its sea.
void CameraWASD_ReturnToShip::UpdateSeaBounds(BoxCollider&) { ReturnToShip(5); }

void CameraWASD_ReturnToShip::ReturnToShip(int frames) {
  isFree = false;
  snapFrames = frames;
  // Moves at once; the frames counted above repeat it in late updates, so the view stays on a ship
  // that is still being placed.
  if (follow) MoveTo(PlaceOverShip());
}

Vec2 CameraWASD_ReturnToShip::PlaceOverShip() const { return (follow->Position() + offset).XY(); }

void CameraWASD_ReturnToShip::OnLateUpdate() {
  if (!follow || isFree) return;
  const Vec2 target = PlaceOverShip();
  if (snapFrames > 0) {
    --snapFrames;
    return MoveTo(target);
  }
  // Set to 5 and lowered in the same update, the count leaves 4 more frames after the last moving
  // one. Short stops thus do not switch between jumping and easing.
  if (mover && mover->IsMovingForVisual()) movingFrames = 5;
  const bool isMoving = movingFrames > 0;
  if (isMoving) --movingFrames;

  const Vec2 place = GetObject().Position().XY();
  if (isMoving || Distance(place, target) > glideDistance) return MoveTo(target);
  const float rate = smoothTime > 0.001f ? 1 / smoothTime : 60;
  // The exponential makes the easing independent of the frame rate. With a smoothTime of 0.08 the
  // rate is 12.5, and a frame of 1/60 second covers about 19 percent of the way.
  MoveTo(Lerp(place, target, 1 - std::exp(-float(GetWorld().deltaTime) * rate)));
}

void CameraWASD_ReturnToShip::MoveTo(Vec2 place) {
  GetObject().SetPosition(Vec3(place, offset.z));
  ClampCamera();
}

// The zoom is limited before the position, because the room left for the position depends on the
// view's size. Without a sea or a camera nothing is limited.
void CameraWASD_ReturnToShip::ClampCamera() {
  const BoxCollider* sea = mover ? mover->GetSeaBounds() : nullptr;
  if (!sea || !camera) return;
  const Bounds bounds = sea->WorldBounds();
  const Vec2 reach = bounds.halfSize.XY();
  // The largest view of this shape that the sea can fill.
  auto largest = [&](float aspect) { return std::min(reach.y, reach.x / aspect); };

  // For a sea reaching 100 by 50 units from its centre, an aspect of 2.5 allows a half height of
  // min(50, 100 / 2.5) = 40.
  float limit = largest(camera->Aspect());
  const auto* health = follow ? follow->Get<PlayerHealth>() : nullptr;
  if (!(health && health->isDead)) {  // the zoom stays as it is while the ship is sunk
    const Vec2 screen = Input::Get().ScreenSize();
    limit = std::min(limit, largest(screen.x / std::max(screen.y, 1.f)) *
                                ViewportFrameController::ViewportScale());
  }
  // This only ever lowers the half height; widening the view again is left to whoever sets the
  // zoom.
  if (limit > leastHalfHeight) camera->halfHeight = std::min(camera->halfHeight, limit);

  auto within = [](float value, float center, float room) {
    // Negative room means that the view is larger than the sea. It is centred then, as clamp needs
    // its lower bound not to exceed the upper.
    return room < 0 ? center : std::clamp(value, center - room, center + room);
  };
  const Vec3 place = GetObject().Position();
  const Vec2 view{camera->halfHeight * camera->Aspect(), camera->halfHeight};
  // Turns the pixels into world units: on a screen 1080 high with 100 pixels a unit, 370 become
  // 3.7. Below, no more than a quarter of the view's width or height is granted beyond the sea.
  const Vec2 menus =
      coveredByMenus * (Input::Get().ScreenSize().y / 1080 / camera->PixelsPerUnit());
  GetObject().SetPosition(
      {within(place.x, bounds.center.x, reach.x - view.x + std::min(menus.x, view.x / 2)),
       within(place.y, bounds.center.y, reach.y - view.y + std::min(menus.y, view.y / 2)),
       place.z});
}
