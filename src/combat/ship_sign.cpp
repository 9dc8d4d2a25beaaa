/*
 * Creates a sprite under the ship's object, hidden at first, and fits it to the label scale
 * whenever Show is called with true. OnStart must have run before Show, which uses the sprite
 * unchecked.
 */
#include "combat/ship_sign.h"

#include "client/view/label_scale.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"

static constexpr float size = 0.5f;
static constexpr int orderOverShips = 12;

void ShipSign::OnStart() {
  sign = GetWorld().Create(name, &GetObject()).Add<SpriteRenderer>();
  sign->SetSprite(Sprites::Load(picturePath));
  sign->SetOrder(orderOverShips);
  sign->SetEnabled(false);
}

void ShipSign::Show(bool isShown) {
  if (sign->IsEnabled() != isShown) sign->SetEnabled(isShown);
  if (!isShown) return;
  const float scale = LabelScale();
  const Sprite& picture = sign->GetSprite();
  // Dividing by the picture's own width gives signs of equal width: at scale 1, a picture 2 units
  // wide is scaled by 0.25 to 0.5. Without a picture the width counts as 1.
  const float width = picture ? picture->Size().x : 1;
  sign->GetObject().SetLocalPosition(Vec3(offset * scale));
  sign->GetObject().SetLocalScale({scale * size / width, scale * size / width, 1});
}
