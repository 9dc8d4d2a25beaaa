/*
 * Supplies the sprites of effects: pictures from the resources, or discs and fireballs computed
 * pixel by pixel. The pictures of a folder are copied into one sheet and come back as sprites that
 * share it. The results aren't kept here, so callers hold on to them.
 */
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
      // A share of the radius: core below 0.5, rim below 0.9, clear beyond. With 32 pixels the
      // middle is 15.5. One pixel would make it 0, so there must be more.
      const float distance = Vec2{float(x) - middle, float(y) - middle}.Length() / middle;
      picture.emplace_back(distance < 0.5f ? core : distance < 0.9f ? rim : Color{0, 0, 0, 0});
    }
  return Sprite(Texture::Create(pixels, pixels, std::move(picture)), {0.5f, 0.5f}, pixelsPerUnit);
}

// Side by side in one texture: what is drawn from it goes out in one piece. The smaller versions of
// the texture mix neighbours, so they keep a distance.
static std::vector<Sprite> Join(const std::vector<Sprite>& pictures) {
  static constexpr int gap = 8;
  int width = gap, height = 0;
  for (const Sprite& picture : pictures) {
    // Each picture brings a gap to its right, and the first gap stands at the left: two pictures
    // of 32 give 8 + 40 + 40 = 88.
    width += picture->texture->Width() + gap;
    height = std::max(height, picture->texture->Height());
  }
  const auto sheet = Texture::Create(width, height);
  std::vector<Sprite> joined;
  for (int x = gap; const Sprite& picture : pictures) {
    const Texture& from = *picture->texture;
    sheet->Write(x, 0, from.Width(), from.Height(), from.ReadPixels().data());
    SpriteData part;
    part.texture = sheet;
    part.pixels = {float(x), 0, float(from.Width()), float(from.Height())};
    // The longer side becomes one world unit whatever the resolution: 64 by 32 pixels are drawn 1
    // by 0.5.
    part.pixelsPerUnit = std::max(part.pixels.width, part.pixels.height);
    joined.emplace_back(std::move(part));
    x += from.Width() + gap;
  }
  return joined;
}

std::vector<Sprite> LoadEffectPictures(const std::string& folder, const Color& core,
                                       const Color& rim) {
  std::vector<Sprite> pictures;
  for (const auto& path : ListResources(ResourceKind::Picture, folder))
    if (const Sprite sprite = Sprites::Load(path); sprite && sprite->texture)
      pictures.push_back(sprite);
  // The disc has 32 pixels at 32 a unit, so it is as large as the pictures it stands in for.
  return pictures.empty() ? std::vector{MakeDisc(32, core, rim, 32)} : Join(pictures);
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
      // The half moves the measure to the pixel's centre. The corners come out beyond 1 and stay
      // clear.
      const float distance = Distance(at + Vec2{0.5f, 0.5f}, {size / 2, size / 2}) / (size / 2);
      Color color = distance > 1 ? Color{0, 0, 0, 0} : colors(distance);
      // Red moves more than green and opacity not at all, so the noise changes the fire's tint but
      // not its outline.
      const float flicker = 0.14f * SmoothNoise(at * 0.45f);
      color.r += 0.7f * flicker;
      color.g += 0.45f * flicker;
      picture.emplace_back(color);
    }
  return Sprite(Texture::Create(size, size, std::move(picture)));
}
