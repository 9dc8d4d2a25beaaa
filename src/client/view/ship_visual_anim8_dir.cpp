/*
 * Picks the sprite of a ship from its heading, its sails and a two-picture cycle. OnUpdate calls
 * Sail while the mover moves and Rest once it has stood still for idleAfterFrames; both end in
 * Show, so a change of the sails appears there too. The worn sprites start as a copy of
 * ownSprites, and elite sprites are laid over that copy, so RevertToDefaultSprites can restore it.
 */
#include "client/view/ship_visual_anim8_dir.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "world/sail_control.h"
#include "world/ship_route_move.h"

static const Registered<ShipVisualAnim8Dir_FromDelta> registered;

static constexpr float leastHeading = 0.01f;  // squared; below it the ship heads nowhere

void ShipVisualAnim8Dir_FromDelta::Fields(FieldVisitor& field) {
  field("sprites", ownSprites);
  field("useMoverSpeed", useMoverSpeed);
  field("qeliNeSekonde", qeliNeSekonde);
  field("framesPerCell", framesPerCell);
  field("idleAfterFrames", idleAfterFrames);
  field("minFrameStep", minFrameStep);
  field("maxFrameStep", maxFrameStep);
}

void ShipVisualAnim8Dir_FromDelta::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  picture = Get<SpriteRenderer>();
  mover = GetObject().GetAbove<ShipRouteMove>();
  sails = GetObject().GetAbove<SailControl>();
  sprites = ownSprites;
  Rest();
}

auto ShipVisualAnim8Dir_FromDelta::DirFromVector(float x, float y) -> Dir {
  static constexpr Dir counterClockwise[] = {Dir::Right, Dir::UpRight,  Dir::Up,   Dir::UpLeft,
                                             Dir::Left,  Dir::DownLeft, Dir::Down, Dir::DownRight};
  const float degrees = std::atan2(y, x) * 57.29578f;
  // Each direction covers 45 degrees around its own angle, so a half is added before cutting off.
  // 100 degrees gives 2.72 and so Up; 350 gives 8.28, which the modulo brings round to Right.
  return counterClockwise[int((degrees < 0 ? degrees + 360 : degrees) / 45 + 0.5f) % 8];
}

bool ShipVisualAnim8Dir_FromDelta::AreSailsLowered() const {
  return sails && sails->AreSailsLowered();
}

void ShipVisualAnim8Dir_FromDelta::ResetTrackedPosition() {
  // Starting at the limit makes the next still frame rest at once instead of waiting out
  // idleAfterFrames.
  stillFrames = idleAfterFrames;
  Rest();
}

void ShipVisualAnim8Dir_FromDelta::ApplyEliteSprites(const EliteSpriteSet& set) {
  if (!picture) return;
  // An empty set means the ship wears no elite sprites, so its own come back.
  if (set.IsEmpty()) return RevertToDefaultSprites();
  auto wear = [](EliteSpriteSet::Frames& worn, const EliteSpriteSet::Frames& frames) {
    for (size_t i = 0; i < frames.size(); ++i)
      if (frames[i]) worn[i] = frames[i];
  };
  wear(sprites.raised, set.raised);
  wear(sprites.lowered, set.lowered);
  Show();
}

void ShipVisualAnim8Dir_FromDelta::RevertToDefaultSprites() {
  sprites = ownSprites;
  Show();
}

void ShipVisualAnim8Dir_FromDelta::OnUpdate() {
  // While the ship can't be seen, both the cycle and the count of still frames stand still.
  if (!picture || !picture->IsVisible()) return;
  if (mover && mover->IsMovingForVisual())
    Sail();
  else if (++stillFrames >= idleAfterFrames)
    Rest();
}

void ShipVisualAnim8Dir_FromDelta::Rest() {
  const Vec2 facing = mover ? mover->MoveDirForVisual() : Vec2();
  // A mover without a clear direction leaves the heading as it was, so the ship goes on facing the
  // way it came.
  if (facing.SquaredLength() > leastHeading) heading = DirFromVector(facing.x, facing.y);
  isSecondPicture = false;
  pictureAge = 0;
  Show();
}

void ShipVisualAnim8Dir_FromDelta::Sail() {
  stillFrames = 0;
  const Vec2 course = mover->MoveDirForVisual();
  if (course.SquaredLength() >= leastHeading) {
    const Dir next = DirFromVector(course.x, course.y);
    // std::exchange hands back the old heading, so a turn is noticed and the new direction begins
    // with its first picture.
    if (std::exchange(heading, next) != next) {
      isSecondPicture = false;
      pictureAge = 0;
    }
    pictureAge += std::min(float(GetWorld().deltaTime), maxFrameStep);
    if (pictureAge >= SecondsPerPicture()) {
      isSecondPicture = !isSecondPicture;
      // Starting again from 0 lets the picture change at most once in a frame, however long that
      // frame was.
      pictureAge = 0;
    }
  }
  Show();
}

float ShipVisualAnim8Dir_FromDelta::SecondsPerPicture() const {
  // The mover is used without a check: only Sail calls this, and OnUpdate calls Sail only with a
  // mover.
  const float cellsPerSecond =
      useMoverSpeed ? mover->fieldsPerSecond * std::max(mover->speedMultiplier.Get(), 0.01f)
                    : qeliNeSekonde;
  // 4 cells a second at 2 frames per cell give 0.125 seconds, before the limits below. The lower
  // bounds keep the divisor above zero for a ship that hardly moves.
  const float step = 1 / std::max(cellsPerSecond * std::max(framesPerCell, 0.1f), 0.01f);
  return std::min(std::max(step, minFrameStep), maxFrameStep);
}

const Sprite& ShipVisualAnim8Dir_FromDelta::PictureOf(Dir heading, bool isSecond,
                                                      const EliteSpriteSet::Frames& now,
                                                      const EliteSpriteSet::Frames& usual) {
  using Set = EliteSpriteSet;
  const auto first = [](std::initializer_list<const Sprite*> choices) {
    for (const Sprite* choice : choices)
      if (*choice) return choice;
    // When all choices are empty the last one is returned, so the pointer is never null; Show
    // tests the sprite itself and then keeps the old picture.
    return *(choices.end() - 1);
  };

  const Sprite* found;
  if (heading < Dir::UpLeft) {
    // Headings before UpLeft have two pictures each, side by side: heading 1 uses places 2 and 3.
    // The turn's own picture is tried first, in the current set and then the usual one, before the
    // pair's other picture.
    const int one = 2 * int(heading), other = one + 1;
    const int turn = isSecond ? other : one;
    found = first({&now[turn], &usual[turn], &now[one], &usual[one], &usual[other]});
  } else {
    const bool isUp = heading == Dir::UpLeft || heading == Dir::UpRight;
    const bool isLeft = heading == Dir::UpLeft || heading == Dir::DownLeft;
    // A diagonal has a single picture, so isSecond plays no part. Without it the ship shows the
    // usual side view, then the usual view up or down.
    const int diagonal = Set::UpLeft + int(heading) - int(Dir::UpLeft);
    found = first({&now[diagonal], &usual[diagonal], &usual[isLeft ? Set::Left1 : Set::Right1],
                   &usual[isUp ? Set::Up1 : Set::Down1]});
  }
  // The last resort is a first picture of some straight direction, since a wrong heading is better
  // than no ship.
  return *first({found, &now[Set::Down1], &now[Set::Right1], &now[Set::Left1], &now[Set::Up1],
                 &usual[Set::Down1], &usual[Set::Right1], &usual[Set::Left1], &usual[Set::Up1]});
}

void ShipVisualAnim8Dir_FromDelta::Show() {
  if (!picture) return;
  // The raised sprites also serve as the usual ones, so a picture missing from the lowered set
  // falls back to them.
  const auto& now = AreSailsLowered() ? sprites.lowered : sprites.raised;
  if (const Sprite& shown = PictureOf(heading, isSecondPicture, now, sprites.raised))
    picture->SetSprite(shown);
}
