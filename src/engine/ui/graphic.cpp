/*
 * Draws the pictures, plain boxes and polygons of the user interface through a Painter, from a
 * frame and a shade. An Image first fits its box with DrawnBox and then fills, slices, stretches
 * or fans out its sprite. Covers goes the other way, from a point in that box to a place in the
 * sprite, and DrawInside does the same with a mask to find its opacity for each pixel. Outline and
 * Mask only list their fields here.
 */
#include "engine/ui/graphic.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/painter.h"
#include "engine/draw/texture.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<Image> image;
static const Registered<RawImage> rawImage;
static const Registered<Polygon> polygon;
static const Registered<Outline> outline;
static const Registered<Mask> mask;

void Graphic::Fields(FieldVisitor& field) {
  field("color", color);
  field("pointerTarget", pointerTarget);
}

void Image::Fields(FieldVisitor& field) {
  Graphic::Fields(field);
  field("sprite", sprite);
  field("plain", plain);
  field("sliced", sliced);
  field("keepAspect", keepAspect);
  field("radial", radial);
  field("fill", fill);
  field("alphaThreshold", alphaThreshold);
}

// Units of the canvas for one pixel of the sprite's border.
static float BorderScale(const SpriteData& sprite) { return 100 / sprite.pixelsPerUnit; }

Rect Image::DrawnBox(const Rect& box) const {
  if (!keepAspect || !sprite || sprite->pixels.height <= 0 || box.height <= 0) return box;
  // A sprite of 200 by 100 wants 2. In a box of 300 by 100 (3) the height rules and it becomes 200
  // by 100; in one of 100 by 100 (1) the width rules and it becomes 100 by 50.
  const float wanted = sprite->pixels.width / sprite->pixels.height, now = box.width / box.height;
  const Vec2 size =
      now > wanted ? Vec2{box.height * wanted, box.height} : Vec2{box.width, box.width / wanted};
  return {box.Center().x - size.x / 2, box.Center().y - size.y / 2, size.x, size.y};
}

void Image::Draw(Painter& painter, const RectFrame& frame, const Color& shade) {
  const Rect box = DrawnBox(frame.box);
  const bool hasPicture = sprite && sprite->texture;
  if (radial)
    DrawRadial(painter, box, frame.toScreen, shade);
  else if (!hasPicture)
    painter.Fill(box, frame.toScreen, shade * plain);
  else if (sliced && sprite->border != SpriteData::Border())
    painter.Slice(sprite, box, frame.toScreen, shade, BorderScale(*sprite));
  else
    painter.Stretch(sprite, box, frame.toScreen, shade);
}

void Image::DrawRadial(Painter& painter, const Rect& box, const Affine& place, Pixel pixel) const {
  const float end = std::clamp(fill, 0.f, 1.f);
  if (end <= 0) return;
  const bool hasPicture = sprite && sprite->texture;
  const Rect part = hasPicture ? sprite->TextureBox() : Rect{0, 0, 1, 1};
  std::vector<Vertex> corners;
  std::vector<int> indices;
  auto add = [&](Vec2 fraction) {
    corners.push_back({place(box.At(fraction)), pixel, part.At(fraction)});
  };
  // Where the ray of a turn, counted from the top, leaves the box.
  auto edge = [](float turn) {
    const float angle = turn * 6.2831853f, x = -std::sin(angle), y = std::cos(angle);
    // Dividing by the larger part ends the ray on a side. At a turn of 0.125 both are 0.707, so
    // the reach is 0.707 and the place (0, 1), a corner; as these are fractions, that holds for a
    // box of any shape.
    const float reach = 0.5f / std::max(std::abs(x), std::abs(y));
    return Vec2{0.5f + x * reach, 0.5f + y * reach};
  };
  add({0.5f, 0.5f});
  add(edge(0));
  // The fan needs a point at each corner it passes, or it would cut that corner off. A fill of
  // 0.25 gives the middle, (0.5, 1), (0, 1) and (0, 0.5): two triangles.
  for (float corner : {0.125f, 0.375f, 0.625f, 0.875f})
    if (corner < end) add(edge(corner));
  add(edge(end));
  for (int i = 2; i < int(corners.size()); ++i) indices.insert(indices.end(), {0, i - 1, i});
  painter.Triangles(hasPicture ? sprite->texture.get() : nullptr, corners, indices);
}

// From a place along a stretched side to the place along the sprite's own.
static float Unsliced(float at, float size, float low, float high, float pixels, float scale) {
  // Borders that are wider together than the side shrink alike: with 10 and 10 on a side of 10,
  // `fit` is at most 0.5.
  const float fit = std::min(scale, size / std::max(low + high, 0.001f));
  if (at < low * fit) return at / fit / pixels;
  if (at > size - high * fit) return 1 - (size - at) / fit / pixels;
  const float middle = size - (low + high) * fit;
  // With a side of 200, borders of 10, 50 pixels and a fit of 1, the place 100 gives (10 + 90 /
  // 180 * 30) / 50 = 0.5; 5 lies on the low border and gives 5 / 50 = 0.1.
  return (low + (at - low * fit) / std::max(middle, 0.001f) * (pixels - low - high)) / pixels;
}

// The sprite must be there, which both callers check. A point outside the box gives a fraction
// outside 0 to 1.
Vec2 Image::SpritePlaceAt(const Rect& box, Vec2 local) const {
  const Vec2 at = local - box.Min();
  const auto& border = sprite->border;
  if (!sliced || border == SpriteData::Border()) return {at.x / box.width, at.y / box.height};
  const float scale = BorderScale(*sprite);
  const Vec2 pixels = sprite->pixels.Size();
  return {Unsliced(at.x, box.width, border.left, border.right, pixels.x, scale),
          Unsliced(at.y, box.height, border.bottom, border.top, pixels.y, scale)};
}

bool Image::Covers(const RectFrame& frame, Vec2 local) const {
  if (alphaThreshold <= 0 || !sprite || !sprite->texture) return true;
  return sprite->IsSolidAt(SpritePlaceAt(DrawnBox(frame.box), local));
}

static bool AreNear(const Affine& a, const Affine& b) {
  auto near = [](Vec2 p, Vec2 q, float most) { return (p - q).SquaredLength() < most * most; };
  return near(a.x, b.x, 0.002f) && near(a.y, b.y, 0.002f) && near(a.origin, b.origin, 0.1f);
}

// The opacities are multiplied in a picture of its own, made once for each place and content.
void Image::DrawInside(const Image& mask, const RectFrame& maskFrame, Painter& painter,
                       const RectFrame& frame, const Color& shade) {
  if (!mask.sprite || !mask.sprite->texture) return Draw(painter, frame, shade);
  const Rect box = DrawnBox(frame.box), maskBox = mask.DrawnBox(maskFrame.box);
  // From this image's units over the screen to those of the mask. It stays the same when both move
  // together, so the picture is kept then.
  const Affine toMask = maskFrame.toScreen.Inverse() * frame.toScreen;
  if (!inside || inside->picture != sprite || inside->mask != mask.sprite || inside->box != box ||
      inside->maskBox != maskBox || !AreNear(inside->toMask, toMask)) {
    const bool hasPicture = sprite && sprite->texture;
    const Rect part = hasPicture ? sprite->pixels : Rect{0, 0, 64, 64};
    const int width = int(part.width), height = int(part.height);
    const auto from = hasPicture ? sprite->texture->ReadPixels() : std::vector<Pixel>();
    const auto opacity = mask.sprite->texture->ReadPixels();
    const Rect& maskPart = mask.sprite->pixels;
    std::vector<Pixel> pixels(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        Pixel& pixel = pixels[size_t(y) * width + x];
        if (hasPicture)
          pixel = from[size_t(y + int(part.y)) * sprite->texture->Width() + x + int(part.x)];
        const Vec2 local = box.At({(x + 0.5f) / part.width, (y + 0.5f) / part.height});
        const Vec2 at = mask.SpritePlaceAt(maskBox, toMask(local));
        // Exactly 1 is excluded as well, since it would read one pixel past the mask's part.
        const bool within = at.x >= 0 && at.y >= 0 && at.x < 1 && at.y < 1;
        const Vec2 source = maskPart.At(at);
        const int alpha =
            within ? opacity[size_t(source.y) * mask.sprite->texture->Width() + size_t(source.x)].a
                   : 0;
        pixel.a = uint8_t(pixel.a * alpha / 255);
      }
    }
    inside = std::make_unique<Inside>(
        Inside{sprite, mask.sprite, Sprite(Texture::Create(width, height, std::move(pixels))), box,
               maskBox, toMask});
  }
  // Draw reads `sprite`, so the result takes its place for this one call. The own sprite must
  // return, since the comparison above and later drawings go by it.
  const Sprite own = std::exchange(sprite, inside->result);
  Draw(painter, {box, frame.toScreen}, shade);
  sprite = own;
}

void RawImage::Fields(FieldVisitor& field) {
  Graphic::Fields(field);
  field("texture", path);
}

void RawImage::OnCreate() {
  if (!texture && !path.empty() && !GetWorld().headless) texture = Texture::Load(path);
}

void RawImage::Draw(Painter& painter, const RectFrame& frame, const Color& shade) {
  if (texture)
    painter.Stretch(*texture, part, frame.box, frame.toScreen, shade);
  else
    painter.Fill(frame.box, frame.toScreen, shade);
}

void Polygon::Fields(FieldVisitor& field) {
  Graphic::Fields(field);
  field("points", points);
}

void Polygon::Draw(Painter& painter, const RectFrame& frame, const Color& shade) {
  if (points.size() < 3) return;
  // The fan starts from the average of the points, so it fits shapes in which each corner can be
  // seen from there, such as convex ones.
  Vec2 middle;
  for (Vec2 point : points) middle += point / float(points.size());
  std::vector<Vertex> corners{{frame.toScreen(middle), shade, {}}};
  std::vector<int> indices;
  for (int i = 0, count = int(points.size()); i < count; ++i) {
    corners.push_back({frame.toScreen(points[size_t(i)]), shade, {}});
    // The last triangle returns to the first corner: with 4 points and i = 3 it is 0, 4, 1.
    indices.insert(indices.end(), {0, i + 1, (i + 1) % count + 1});
  }
  painter.Triangles(nullptr, corners, indices);
}

void Outline::Fields(FieldVisitor& field) {
  field("color", color);
  field("distance", distance);
}

void Mask::Fields(FieldVisitor& field) {
  field("showGraphic", showGraphic);
  field("shape", shape);
}
