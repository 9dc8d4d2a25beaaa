/*
 * Turns the mover's course and the ship's hit points into one picture per update. Both picture
 * sets are loaded on creation. An update settles the heading first, since the alternation of the
 * two pictures depends on it, and sets the sprite last. Dead or unseen ships keep the picture they
 * have.
 */
#include "client/view/ship_visual_anim8_dir_from_npc.h"

#include <algorithm>

#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "npc/npc_ship.h"
#include "world/npc_route_move.h"

static const Registered<ShipVisualAnim8Dir_FromNpc> registered;

using Dir = ShipVisualAnim8Dir_FromDelta::Dir;

static constexpr float leastTurn = 15;  // degrees
static constexpr int idleAfterFrames = 5;

void ShipVisualAnim8Dir_FromNpc::Fields(FieldVisitor& field) {
  field("sprites", sprites);
  field("frameStepSeconds", frameStepSeconds);
  field("damagedThreshold", damagedThreshold);
}

void ShipVisualAnim8Dir_FromNpc::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  picture = Get<SpriteRenderer>();
  originalSprite = picture->GetSprite();
  mover = GetObject().GetAbove<NpcRouteMove>();
  ship = GetObject().GetAbove<NpcShip>();
  whole = EliteSpriteSet::LoadFrames(sprites, "");
  damaged = EliteSpriteSet::LoadFrames(sprites, "dmg_");
}

bool ShipVisualAnim8Dir_FromNpc::IsDamaged() const {
  // The threshold itself counts as damaged: by default 24 of 100 hit points do, 25 don't.
  return float(ship->hp) / float(std::max(+ship->maxHp, 1)) <= damagedThreshold;
}

void ShipVisualAnim8Dir_FromNpc::OnUpdate() {
  if (ship->isDead || !picture->IsVisible()) return;
  Turn();
  stillFrames = mover->IsMovingForVisual() ? 0 : stillFrames + 1;
  pictureAge += float(GetWorld().deltaTime);
  // Relies on the order of Dir, where the diagonals come last; they keep to the first picture. A
  // halt of fewer than five updates doesn't break the rhythm.
  if (heading >= Dir::UpLeft || stillFrames >= idleAfterFrames) {
    isSecondPicture = false;
    pictureAge = 0;
  } else if (pictureAge >= frameStepSeconds) {
    isSecondPicture = !isSecondPicture;
    pictureAge = 0;
  }
  Show();
}

void ShipVisualAnim8Dir_FromNpc::Turn() {
  const Vec2 course = mover->MoveDirForVisual();
  if (course == Vec2()) return;
  const float cross = turnedTo.x * course.y - turnedTo.y * course.x;
  const float dot = turnedTo.x * course.x + turnedTo.y * course.y;
  // Measured from the course at the last turn, not in the last frame, so a slow bend adds up: in
  // steps of 4 degrees, the fourth one turns the ship.
  if (turnedTo != Vec2() && std::abs(std::atan2(cross, dot)) * 57.29578f < leastTurn) return;
  turnedTo = course;
  heading = ShipVisualAnim8Dir_FromDelta::DirFromVector(course.x, course.y);
}

void ShipVisualAnim8Dir_FromNpc::Show() {
  const Sprite& shown = ShipVisualAnim8Dir_FromDelta::PictureOf(
      heading, isSecondPicture, IsDamaged() ? damaged : whole, whole);
  if (shown) picture->SetSprite(shown);
}
