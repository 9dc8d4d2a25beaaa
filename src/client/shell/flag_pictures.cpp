/*
 * Supplies the flag for a language code and keeps it for the current world. On the first question
 * MakeFlag tries the resource, and without one has PixelOf paint a small picture pixel by pixel.
 */
#include "client/shell/flag_pictures.h"

#include <cmath>
#include <map>
#include <numbers>

#include "engine/draw/texture.h"
#include "engine/geometry.h"
#include "engine/per_world.h"

namespace {
// The stripes, discs, star and crosses below are laid out in pixels for this size, so a change
// here means changing them too.
constexpr int width = 36, height = 24;
constexpr Pixel white{245, 245, 245}, red{215, 25, 45}, gold{245, 205, 35}, black{15, 15, 15},
    green{0, 145, 70}, blue{28, 55, 140}, turkishRed{225, 0, 35};

bool IsInStar(Vec2 point, Vec2 center, float radius) {
  // Ten corners, 36 degrees apart, alternate between the tips at the full radius and the notches
  // at 0.42 of it.
  Vec2 corners[10];
  for (int i = 0; i < 10; ++i) {
    const float angle = float(i * 36 - 90) * std::numbers::pi_v<float> / 180;
    const float reach = i % 2 ? radius * 0.42f : radius;
    corners[i] = center + reach * Vec2{std::cos(angle), std::sin(angle)};
  }
  return PolygonContains(corners, point);
}

bool IsInDisc(int x, int y, int centerX, int centerY, int radius) {
  return (x - centerX) * (x - centerX) + (y - centerY) * (y - centerY) <= radius * radius;
}

Pixel UnionJack(int x, int y) {
  // The slope from corner pixel to corner pixel: 23/35, so x = 35 reaches y = 23.
  const float rise = float(height - 1) / (width - 1);
  const float toDiagonal = std::min(std::abs(float(y) - float(x) * rise),
                                    std::abs(float(y) - float(width - 1 - x) * rise));
  // Red goes first because the white bands lie around it: columns 15 to 20 are white except for
  // the red 17 and 18.
  if ((y >= 11 && y <= 12) || (x >= 17 && x <= 18) || toDiagonal <= 0.75f) return red;
  if ((y >= 9 && y <= 14) || (x >= 15 && x <= 20) || toDiagonal <= 2.6f) return white;
  return blue;
}

// The pixel of a flag, counted from the lower left corner.
Pixel PixelOf(const std::string& code, int x, int y) {
  const int row = y / 8, column = x / 12;
  if (code == "de") return row == 2 ? black : row == 1 ? red : gold;
  if (code == "es") return row == 1 ? gold : red;
  if (code == "it") return column == 0 ? green : column == 1 ? white : red;
  if (code == "fr") return column == 0 ? blue : column == 1 ? white : red;
  if (code == "pt") return IsInDisc(x, y, 15, 12, 5) ? gold : x < 15 ? green : red;
  if (code == "tr") {
    // A disc less a smaller one shifted 3 pixels to the right: (6, 12) lies only in the first and
    // is white, (13, 12) lies in both and stays red.
    const bool isCrescent = IsInDisc(x, y, 13, 12, 8) && !IsInDisc(x, y, 16, 12, 7);
    const bool isStar = IsInStar({float(x) + 0.5f, float(y) + 0.5f}, {26, 12}, 5);
    return isCrescent || isStar ? white : turkishRed;
  }
  // Any code without a case above ends here as well.
  return UnionJack(x, y);
}

Sprite MakeFlag(const std::string& code) {
  if (Sprite picture = Sprites::Load("Flags/flag_" + code)) return picture;
  std::vector<Pixel> pixels;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) pixels.push_back(PixelOf(code, x, y));
  return Sprite(Texture::Create(width, height, std::move(pixels), Texture::Filter::Nearest));
}
}  // namespace

Sprite GetFlagSprite(const std::string& code) {
  static const PerWorld<std::map<std::string, Sprite>> known;
  auto [flag, isNew] = known->try_emplace(code);
  // Whatever MakeFlag gave is kept, so a missing resource is looked for only once for each code
  // and world.
  if (isNew) flag->second = MakeFlag(code);
  return flag->second;
}
