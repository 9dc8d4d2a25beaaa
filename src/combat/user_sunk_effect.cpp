/*
 * Shows the pictures of a resource folder one after the other on an object created under the
 * winner's, then destroys that object.
 */
#include "combat/user_sunk_effect.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/resources.h"
#include "engine/world.h"

static constexpr double secondsPerPicture = 0.1;
static constexpr int orderAboveShips = 500;

void UserSunkEffect::Spawn(Object& winner) {
  winner.GetWorld().Create("UserSunkEffect", &winner).Add<UserSunkEffect>();
}

Routine UserSunkEffect::GoDown() {
  auto& picture = GetObject().Add<SpriteRenderer>();
  picture.SetOrder(orderAboveShips);
  for (const auto& path : ListResources(ResourceKind::Picture, "usersunk")) {
    const Sprite sprite = Sprites::Load(path);
    // A picture that did not load is passed over without a wait; if none loads, the object goes at
    // once.
    if (!sprite || !sprite->texture) continue;
    const Vec2 size = sprite->pixels.Size();
    // The longer side in pixels is given as the scale, so pictures of different sizes come out
    // with equally long longer sides.
    picture.SetSprite(Sprite(sprite->texture, {0.5f, 0.5f}, std::max(size.x, size.y)));
    co_await Seconds{secondsPerPicture};
  }
  GetWorld().Destroy(&GetObject());
}
