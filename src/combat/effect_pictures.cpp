#include "combat/effect_pictures.h"

#include <algorithm>

#include "engine/draw/texture.h"
#include "engine/resources.h"

std::vector<Sprite> LoadEffectPictures(const std::string& folder, const Color& core,
                                       const Color& rim) {
  std::vector<Sprite> pictures;
  for (const auto& path : ListResources(ResourceKind::Picture, folder)) {
    const Sprite sprite = Sprites::Load(path);
    if (!sprite || !sprite->texture) continue;
    const Vec2 size = sprite->pixels.Size();
    pictures.emplace_back(sprite->texture, Vec2{0.5f, 0.5f}, std::max(size.x, size.y));
  }
  if (pictures.empty()) pictures.push_back(MakeDisc(32, core, rim, 32));
  return pictures;
}

Sprite MakeDisc(int pixels, const Color& core, const Color& rim, float pixelsPerUnit) {
  std::vector<Pixel> picture;
  const float middle = float(pixels - 1) / 2;
  for (int y = 0; y < pixels; ++y)
    for (int x = 0; x < pixels; ++x) {
      const float distance = Vec2{float(x) - middle, float(y) - middle}.Length() / middle;
      picture.emplace_back(distance < 0.5f ? core : distance < 0.9f ? rim : Color{0, 0, 0, 0});
    }
  return Sprite(Texture::Create(pixels, pixels, std::move(picture)), {0.5f, 0.5f}, pixelsPerUnit);
}
