/*
 * Asks the ship's click input on each update whether a target or something to collect lies under
 * the pointer, and switches the cursor to match. With touch, the cursor is left alone.
 */
#include "client/view/target_cursor.h"

#include "client/kit/world_input.h"
#include "client/view/local_ship_click_input.h"
#include "client/view/mobile_input.h"
#include "engine/draw/camera.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/object.h"

void TargetCursor::OnStart() { sight = Texture::Load("mausisiper"); }

void TargetCursor::OnUpdate() {
  const Camera* camera = Camera::Main();
  if (!sight || !camera || MobileInput::HasTouch()) return;
  const Vec2 place = camera->ScreenToWorld(MobileInput::PointerPosition()).XY();
  const auto& clicks = *Get<LocalShipClickInput>();
  Show(WorldInput::HasPointer() && (clicks.FindTarget(place) || clicks.FindGlitter(place)));
}

void TargetCursor::Show(bool isSight) {
  Screen* screen = Stage::Get().GetScreen();
  // Remembers the new state while comparing it with the old one, so the screen is called just on a
  // change.
  if (std::exchange(isShown, isSight) == isSight || !screen) return;
  if (isSight)
    screen->SetCursor(sight, sight->Width() / 2, sight->Height() / 2);
  else
    screen->SetCursor(nullptr);
}
