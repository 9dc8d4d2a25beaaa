#include "combat/ship_cannon_indicator.h"

#include <algorithm>

#include "client/view/label_scale.h"
#include "engine/draw/curve.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"

static constexpr double flashTime = 0.2;
static constexpr Vec2 offset{-1.1f, 0.1f};  // in units of the labels
static constexpr float size = 0.5f;
static constexpr int orderOverShips = 12;

void ShipCannonIndicator::OnStart() {
  sign = GetWorld().Create("CannonIndicator", &GetObject()).Add<SpriteRenderer>();
  sign->SetSprite(Sprites::Load("ShipIcons/cannonanija"));
  sign->SetOrder(orderOverShips);
  sign->SetEnabled(false);
}

void ShipCannonIndicator::ShowCannonFlash() {
  isShown = true;
  lastVolley = GetWorld().time;
}

void ShipCannonIndicator::HideCannon() { isShown = false; }

void ShipCannonIndicator::OnLateUpdate() {
  if (sign->IsEnabled() != isShown) sign->SetEnabled(isShown);
  if (!isShown) return;
  const float scale = LabelScale();
  const Sprite& picture = sign->GetSprite();
  const float width = picture ? picture->Size().x : 1;
  sign->GetObject().SetLocalPosition(Vec3(offset * scale));
  sign->GetObject().SetLocalScale({scale * size / width, scale * size / width, 1});
  const auto age = float((GetWorld().time - lastVolley) / flashTime);
  sign->SetTint(Lerp(Color{0.4f, 0.4f, 0.4f}, Color{}, std::min(age, 1.f)));
}
