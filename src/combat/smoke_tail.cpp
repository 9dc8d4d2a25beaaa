/*
 * Draws a chain of puffs between a shot and its ship. Begin fixes their number, OnLateUpdate ties
 * both ends and pulls the links after the shot, and Draw blends size and colour along the chain.
 * The points are kept in world coordinates, so the object's own placement is not applied to them
 * again.
 */
#include "combat/smoke_tail.h"

#include <algorithm>

#include "combat/effect_pictures.h"
#include "engine/draw/curve.h"
#include "engine/draw/painter.h"
#include "engine/geometry.h"
#include "engine/world.h"

static const Registered<SmokeTail> registered;

namespace {
struct Smoke {
  std::vector<Sprite> pictures =
      LoadEffectPictures("RocketIcons/rocketeffect", {1, 0.6f, 0.1f}, {1, 0.6f, 0.1f, 0.5f});
};
}  // namespace
static const PerWorld<Smoke> smoke;

void SmokeTail::Begin(const Look& newLook, const Object* firedBy) {
  look = &newLook;
  ship = firedBy;
  const size_t pictures = smoke->pictures.size();
  // One puff for the first picture and puffsOfPicture for each later one: 4 pictures with 3 puffs
  // each make (4 - 1) * 3 + 1 = 10. All begin at the shot, and the chain unrolls as it flies.
  puffs.assign((pictures - 1) * size_t(look->puffsOfPicture) + 1, GetObject().Position().XY());
}

void SmokeTail::OnLateUpdate() {
  // When the ship is gone, the last puff stays where it was, since the loop below moves neither
  // end.
  if (ship) puffs.back() = ship->Position().XY();
  puffs.front() = GetObject().Position().XY();
  for (size_t i = 1; i + 1 < puffs.size(); ++i) {
    const Vec2 behind = puffs[i] - puffs[i - 1];
    const float distance = behind.Length();
    // The puff before has already moved in this frame, so the pull runs down the whole chain. With
    // a spacing of 1, a puff 4 units behind is drawn up to 1; a closer one stays put.
    if (distance > look->spacing) puffs[i] = puffs[i - 1] + behind * (look->spacing / distance);
  }
}

Rect SmokeTail::LocalBox() const {
  if (puffs.empty()) return {};
  const Bounds box = BoundsOf(puffs);
  const Vec2 around{look->firstSize, look->firstSize};
  return Rect::Between(box.Min().XY() - around, box.Max().XY() + around);
}

void SmokeTail::Draw(Painter& painter, const Affine& toScreen) const {
  const int perPicture = look->puffsOfPicture;
  // Goes from the ship to the shot, so the puffs near the shot are painted over the others.
  for (size_t i = puffs.size(); i-- > 0;) {
    // The lower limit of 1 avoids a division by zero when there is a single puff.
    const float along = float(i) / float(std::max(puffs.size() - 1, size_t(1)));
    const float size = Lerp(look->firstSize, look->lastSize, along);
    const Vec2 ahead = i > 0 ? puffs[i - 1] - puffs[i] : Vec2();
    const float angle = std::atan2(ahead.y, ahead.x) * 57.29578f;
    // Rounding up leaves the first picture to puff 0 alone: with 3 per picture, puffs 1 to 3 take
    // picture 1 and 4 to 6 take picture 2.
    painter.Draw(smoke->pictures[(i + size_t(perPicture) - 1) / size_t(perPicture)],
                 toScreen * Affine::Place(puffs[i], angle, {size, size}),
                 Lerp(look->first, look->last, along) * Tint());
  }
}
