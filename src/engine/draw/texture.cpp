/*
 * Loads pictures from PNG files or takes run-time pixels, and keeps copies of them on the graphics
 * card, each smaller copy half the size of the one before. OnCard uploads only when there are no
 * copies yet, rows have changed or the screen has another renderer, and then picks a copy by how
 * much the drawing shrinks it. Rows are held bottom first, so they are turned over once on reading
 * and once on sending. A file's pixels are gone after the first upload; clicks are then answered
 * from the bits gathered in Load, and ReadPixels goes back to the file.
 */
#include "engine/draw/texture.h"

#include <SDL.h>
#include <SDL_image.h>

#include <algorithm>

#include "engine/draw/screen.h"
#include "engine/resources.h"

namespace {

constexpr uint8_t kSolid = 26;  // of 255, a tenth

struct Picture {
  int width = 0, height = 0;
  std::vector<Pixel> pixels;
};

Picture ReadPng(const std::string& file) {
  std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)> stored(IMG_Load(file.c_str()),
                                                                  SDL_FreeSurface);
  if (!stored) return {};
  std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)> surface(
      SDL_ConvertSurfaceFormat(stored.get(), SDL_PIXELFORMAT_RGBA32, 0), SDL_FreeSurface);
  if (!surface) return {};
  Picture picture{surface->w, surface->h, {}};
  picture.pixels.reserve(size_t(surface->w) * surface->h);
  // SDL's rows run from the top, so the last is copied first. The pitch counts bytes and may
  // exceed the width of a row, which is why the step is made on a char pointer.
  for (int y = surface->h; y-- > 0;) {
    auto* row = reinterpret_cast<const Pixel*>(static_cast<const char*>(surface->pixels) +
                                               y * surface->pitch);
    picture.pixels.insert(picture.pixels.end(), row, row + surface->w);
  }
  return picture;
}

// Smooth drawing mixes neighbours. A transparent pixel beside a visible one takes its colour, or
// its invisible black would show as a dark rim.
void BleedColors(Picture& picture) {
  auto& [width, height, pixels] = picture;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      Pixel& pixel = pixels[size_t(y) * width + x];
      if (pixel.a) continue;
      int r = 0, g = 0, b = 0, count = 0;
      for (int ny = std::max(y - 1, 0); ny <= std::min(y + 1, height - 1); ++ny) {
        for (int nx = std::max(x - 1, 0); nx <= std::min(x + 1, width - 1); ++nx) {
          const Pixel& near = pixels[size_t(ny) * width + nx];
          if (near.a) r += near.r, g += near.g, b += near.b, ++count;
        }
      }
      // Opacity stays 0, so a pixel filled here doesn't count as visible for the neighbours still
      // to come, and the result does not depend on the order of the scan.
      if (count) pixel = {uint8_t(r / count), uint8_t(g / count), uint8_t(b / count), 0};
    }
  }
}

// Half the size. Colours count by their opacity.
Picture Halve(const Picture& full) {
  Picture half{std::max(full.width / 2, 1), std::max(full.height / 2, 1), {}};
  half.pixels.resize(size_t(half.width) * half.height);
  for (int y = 0; y < half.height; ++y) {
    for (int x = 0; x < half.width; ++x) {
      int r = 0, g = 0, b = 0, a = 0, plainR = 0, plainG = 0, plainB = 0;
      for (int part = 0; part < 4; ++part) {
        // The limits matter when a side is only 1 pixel long: its one column or row is then read
        // twice. With an odd side such as 5, the half has 2 and the last column or row is left
        // out.
        int fromX = std::min(x * 2 + part % 2, full.width - 1);
        int fromY = std::min(y * 2 + part / 2, full.height - 1);
        const Pixel& p = full.pixels[size_t(fromY) * full.width + fromX];
        r += p.r * p.a, g += p.g * p.a, b += p.b * p.a, a += p.a;
        plainR += p.r, plainG += p.g, plainB += p.b;
      }
      // One opaque pixel of red 255 beside three transparent ones gives r / a = 255 and an opacity
      // of (255 + 2) / 4 = 64: fainter, but not darker. If all four are transparent, a is 0 and
      // the plain mean carries on the colours that BleedColors spread.
      half.pixels[size_t(y) * half.width + x] =
          a ? Pixel(uint8_t(r / a), uint8_t(g / a), uint8_t(b / a), uint8_t((a + 2) / 4))
            : Pixel(uint8_t(plainR / 4), uint8_t(plainG / 4), uint8_t(plainB / 4), 0);
    }
  }
  return half;
}

// The card counts rows from the top.
void Send(SDL_Texture* texture, const Picture& picture, int low, int high) {
  std::vector<Pixel> rows;
  rows.reserve(size_t(high - low) * picture.width);
  for (int y = high; y-- > low;) {
    auto row = picture.pixels.begin() + ptrdiff_t(y) * picture.width;
    rows.insert(rows.end(), row, row + picture.width);
  }
  SDL_Rect place{0, picture.height - high, picture.width, high - low};
  SDL_UpdateTexture(texture, &place, rows.data(), picture.width * int(sizeof(Pixel)));
}

}  // namespace

std::shared_ptr<Texture> Texture::Load(const std::string& path) {
  Picture picture = ReadPng(FindResource(ResourceKind::Picture, path));
  if (picture.pixels.empty()) return nullptr;
  BleedColors(picture);
  std::shared_ptr<Texture> texture(
      new Texture(picture.width, picture.height, std::move(picture.pixels), Filter::Smooth));
  texture->path = path;
  // Gathered now, because the first upload gives up the pixels of any texture that has a path.
  texture->solid.reserve(texture->pixels.size());
  for (const Pixel& pixel : texture->pixels) texture->solid.push_back(pixel.a >= kSolid);
  return texture;
}

std::shared_ptr<Texture> Texture::Create(int width, int height, Filter filter) {
  return Create(width, height, std::vector<Pixel>(size_t(width) * height, Pixel(0, 0, 0, 0)),
                filter);
}

std::shared_ptr<Texture> Texture::Create(int width, int height, std::vector<Pixel> pixels,
                                         Filter filter) {
  // Afterwards there is exactly one pixel for each place, whatever the caller passed, as the
  // indexing elsewhere relies on.
  pixels.resize(size_t(width) * height);
  return std::shared_ptr<Texture>(new Texture(width, height, std::move(pixels), filter));
}

Texture::Texture(int width, int height, std::vector<Pixel> pixels, Filter filter)
    : width(width), height(height), filter(filter), pixels(std::move(pixels)), dirtyHigh(height) {}

Texture::~Texture() { DropCard(); }

void Texture::DropCard() {
  // SDL destroys a renderer's textures along with it, so they may be destroyed here only while
  // that renderer lives.
  if (!card.expired())
    for (SDL_Texture* level : levels) SDL_DestroyTexture(level);
  levels.clear();
}

bool Texture::IsSolidAt(int x, int y) const {
  if (x < 0 || y < 0 || x >= width || y >= height) return false;
  size_t index = size_t(y) * width + x;
  // Run-time pixels can change at any moment and are asked directly; the bits exist only for
  // files.
  return path.empty() ? pixels[index].a >= kSolid : solid[index];
}

std::vector<Pixel> Texture::ReadPixels() const {
  return pixels.empty() ? ReadPng(FindResource(ResourceKind::Picture, path)).pixels : pixels;
}

std::span<Pixel> Texture::EditPixels() {
  // The rows are marked at the call, not at the writing. What is written through a span kept
  // beyond the next upload goes unnoticed until something else marks those rows.
  dirtyLow = 0;
  dirtyHigh = height;
  return pixels;
}

// The part must lie wholly inside the picture, as nothing is checked or cut off. Its rows follow
// each other without gaps, the lowest first.
void Texture::Write(int x, int y, int partWidth, int partHeight, const Pixel* rows) {
  for (int row = 0; row < partHeight; ++row)
    std::copy_n(rows + size_t(row) * partWidth, partWidth, &pixels[size_t(y + row) * width + x]);
  // After an upload both limits are 0, and taking the minimum with that would mark everything from
  // the bottom up. Otherwise the range grows to cover both: rows 2 to 5 and a write of 2 rows at 8
  // make 2 to 10.
  bool clean = dirtyLow >= dirtyHigh;
  dirtyLow = clean ? y : std::min(dirtyLow, y);
  dirtyHigh = clean ? y + partHeight : std::max(dirtyHigh, y + partHeight);
}

bool Texture::IsOn(const Screen& screen) const {
  return cardAddress == screen.Renderer() && !card.expired();
}

SDL_Texture* Texture::OnCard(const Screen& screen, float shrink) {
  if (levels.empty() || dirtyLow < dirtyHigh || !IsOn(screen)) Upload(screen);
  size_t level = 0;
  // A shrink of 4 goes to 2 and then 1, which picks level 2, a quarter of the size. A shrink of 3
  // stops at 1.5 with level 1.
  for (; shrink > 1.5f && level + 1 < levels.size(); shrink /= 2) ++level;
  return levels[level];
}

void Texture::Upload(const Screen& screen) {
  if (!IsOn(screen)) {
    DropCard();
    card = screen.RendererLife();
    cardAddress = screen.Renderer();
    dirtyLow = 0;
    dirtyHigh = height;
  }
  Picture picture{width, height, std::move(pixels)};
  if (picture.pixels.empty()) {  // a file's picture for another screen
    picture = ReadPng(FindResource(ResourceKind::Picture, path));
    BleedColors(picture);
    picture.pixels.resize(size_t(width) * height);
  }
  auto send = [&](size_t level, const Picture& from, int low, int high) {
    if (level == levels.size()) {
      levels.push_back(SDL_CreateTexture(screen.Renderer(), SDL_PIXELFORMAT_RGBA32,
                                         SDL_TEXTUREACCESS_STATIC, from.width, from.height));
      SDL_SetTextureBlendMode(levels.back(), SDL_BLENDMODE_BLEND);
      SDL_SetTextureScaleMode(
          levels.back(), filter == Filter::Smooth ? SDL_ScaleModeLinear : SDL_ScaleModeNearest);
    }
    Send(levels[level], from, low, high);
  };
  // Only the changed rows of the full size are sent, but the smaller versions are made anew as a
  // whole. A picture of 64 by 64 gets 32, 16 and 8 and stops there, since 8 is below 16.
  send(0, picture, dirtyLow, dirtyHigh);
  int levelCount = filter == Filter::Smooth ? levelLimit : 1;
  if (levelCount > 1 && std::min(width, height) >= 16) {
    Picture half = Halve(picture);
    for (int level = 1;; half = Halve(half)) {
      send(level, half, 0, half.height);
      if (++level == levelCount || std::min(half.width, half.height) < 16) break;
    }
  }
  // Run-time textures take back the pixels lent to the upload; those of a file are freed with the
  // local picture.
  if (path.empty()) pixels = std::move(picture.pixels);
  dirtyLow = dirtyHigh = 0;
}
