/*
 * Picks the picture from the world's time, so no count is kept between frames. At 8 a second and
 * time 1.5 the number is 12, which with five pictures gives index 2.
 */
#include "npc/animal_water_overlay_animator.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<AnimalWaterOverlayAnimator> registered;

void AnimalWaterOverlayAnimator::Fields(FieldVisitor& field) {
  field("waterFrames", waterFrames);
  field("framesPerSecond", framesPerSecond);
}

void AnimalWaterOverlayAnimator::OnCreate() {
  // With no pictures the remainder in OnUpdate would divide by zero.
  SetEnabled(!GetWorld().headless && !waterFrames.empty());
}

void AnimalWaterOverlayAnimator::OnUpdate() {
  const auto frame = uint64_t(GetWorld().time * std::max(framesPerSecond, 0.f));
  Get<SpriteRenderer>()->SetSprite(waterFrames[frame % waterFrames.size()]);
}
