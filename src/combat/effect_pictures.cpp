#include "combat/effect_pictures.h"

#include <algorithm>

#include "engine/draw/texture.h"
#include "engine/random.h"
#include "engine/resources.h"

static Sprite MakeDisc(int pixels, const Color& core, const Color& rim, float pixelsPerUnit) {
  std::vector<Pixel> picture;
  const float middle = float(pixels - 1) / 2;
  for (int y = 0; y < pixels; ++y)
    for (int x = 0; x < pixels; ++x) {
      const float distance = Vec2{float(x) - middle, float(y) - middle}.Length() / middle;
      picture.emplace_back(distance < 0.5f ? core : distance < 0.9f ? rim : Color{0, 0, 0, 0});
    }
  return Sprite(Texture::Create(pixels, pixels, std::move(picture)), {0.5f, 0.5f}, pixelsPerUnit);
}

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

Sprite LoadEffectPicture(const std::string& path, int pixels, const Color& core, const Color& rim) {
  const Sprite picture = Sprites::Load(path);
  return picture ? picture : MakeDisc(pixels, core, rim, 100);
}

Sprite MakeFireball(const Curve<Color>& colors) {
  static constexpr int size = 32;
  std::vector<Pixel> picture;
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      const Vec2 at{float(x), float(y)};
      const float distance = Distance(at + Vec2{0.5f, 0.5f}, {size / 2, size / 2}) / (size / 2);
      Color color = distance > 1 ? Color{0, 0, 0, 0} : colors(distance);
      const float flicker = 0.14f * SmoothNoise(at * 0.45f);
      color.r += 0.7f * flicker;
      color.g += 0.45f * flicker;
      picture.emplace_back(color);
    }
  return Sprite(Texture::Create(size, size, std::move(picture)));
}
