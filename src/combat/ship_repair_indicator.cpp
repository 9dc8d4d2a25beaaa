#include "combat/ship_repair_indicator.h"

#include <cmath>

#include "client/kit/world_input.h"
#include "client/view/label_scale.h"
#include "client/view/mobile_input.h"
#include "combat/ship_repair_system.h"
#include "engine/draw/camera.h"
#include "engine/draw/curve.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"

static constexpr Vec2 offset{0.95f, 0.1f};  // in units of the labels
static constexpr float size = 0.5f, faintest = 0.3f;
static constexpr float pulsesPerSecond = 2;
static constexpr int orderOverShips = 12;

void ShipRepairIndicator::OnStart() {
  sign = GetWorld().Create("RepairIndicator", &GetObject()).Add<SpriteRenderer>();
  sign->SetSprite(Sprites::Load("ShipIcons/repairanija"));
  sign->SetOrder(orderOverShips);
  sign->SetEnabled(false);
}

void ShipRepairIndicator::OnLateUpdate() {
  auto& repair = *Get<ShipRepairSystem>();
  if (sign->IsEnabled() != repair.isRepairing) sign->SetEnabled(repair.isRepairing);
  if (!repair.isRepairing) return;

  const float scale = LabelScale();
  const Sprite& picture = sign->GetSprite();
  const float width = picture ? picture->Size().x : 1;
  sign->GetObject().SetLocalPosition(Vec3(offset * scale));
  sign->GetObject().SetLocalScale({scale * size / width, scale * size / width, 1});
  const double angle = GetWorld().time * pulsesPerSecond * 6.283185307;
  sign->SetTint({1, 1, 1, Lerp(faintest, 1, float(std::sin(angle) + 1) / 2)});

  const Camera* camera = Camera::Main();
  if (camera && MobileInput::PointerDown(0) && WorldInput::HasPointer() &&
      sign->WorldBounds().Contains(camera->ScreenToWorld(MobileInput::PointerPosition())))
    repair.OnRepairClicked();
}
