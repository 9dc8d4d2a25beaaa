/*
 * Gathers corners and indices and hands them to SDL in batches. Begin() must come first in a
 * frame, because it sets the height and the lowest clip; End() sends what is left. Use() picks the
 * texture, and a change of texture, clip or light flushes first, since a batch has one state for
 * all its triangles. Places are counted from the bottom until they are stored in the batch, where
 * y is turned over. Opacity is worked into each stored corner, so it can change within a batch.
 */
#include "engine/draw/painter.h"

#include <SDL.h>

#include <cmath>
#include <cstddef>
#include <tuple>

#include "engine/draw/glyph_atlas.h"
#include "engine/draw/screen.h"

// Flush() passes the corners to SDL as they lie in memory, so both types must have the same
// layout.
static_assert(sizeof(Vertex) == sizeof(SDL_Vertex) &&
              offsetof(Vertex, color) == offsetof(SDL_Vertex, color) &&
              offsetof(Vertex, uv) == offsetof(SDL_Vertex, tex_coord));

namespace {

// Upright boxes end on whole pixels: their edges are crisp, and neighbours neither overlap nor
// part.
void Corners(const Rect& box, const Affine& place, Vec2 (&corners)[4]) {
  Vec2 low = place(box.Min()), high = place(box.Max());
  if (place.IsUpright()) {
    // Not round(), which is a call for each of the four.
    const auto whole = [](float x) { return float(int(x + 32768.5f) - 32768); };
    // The offset makes the number positive, so that cutting off the fraction rounds to the
    // nearest: -2.3 becomes 32766 - 32768 = -2. This holds for places above -32768.
    low = {whole(low.x), whole(low.y)};
    high = {whole(high.x), whole(high.y)};
    corners[1] = {high.x, low.y};
    corners[3] = {low.x, high.y};
  } else {
    corners[1] = place({box.x + box.width, box.y});
    corners[3] = place({box.x, box.y + box.height});
  }
  corners[0] = low;
  corners[2] = high;
}

// Room at the end of a list for the caller to write on. A frame may hold ten thousand boxes, for
// which one corner after the other would be slow.
template <class T>
T* Append(std::vector<T>& list, size_t count) {
  // The pointer is good only until the list grows again, so the caller writes its items before it
  // appends more.
  list.resize(list.size() + count);
  return list.data() + list.size() - count;
}

Rect Part(const Rect& whole, const Rect& fraction) {
  return Rect::Between(whole.At(fraction.Min()), whole.At(fraction.Max()));
}

}  // namespace

void Painter::Begin() {
  const Vec2 size = screen.Size();
  height = size.y;
  corners.clear();  // of a frame that failed
  indices.clear();
  // The lowest clip is the whole screen. Clip() needs at least one entry, so every PopClip() must
  // belong to a PushClip().
  clips.assign(1, {0, 0, size.x, size.y});
  isLight = false;
  opacity = 1;
  SDL_SetRenderDrawBlendMode(screen.Renderer(), SDL_BLENDMODE_BLEND);  // of plain colours
  ApplyClip();
}

void Painter::End() {
  // The last batch must go out while its clip is still set.
  Flush();
  SDL_RenderSetClipRect(screen.Renderer(), nullptr);
}

// Does nothing when nothing was gathered, so it can be called before every change of state.
void Painter::Flush() {
  if (indices.empty()) return;
  // The mode stays with the texture or the renderer after the call. It is put back below, so that
  // the same texture can be drawn normally later.
  if (isLight) Blend(SDL_BLENDMODE_ADD);
  SDL_RenderGeometry(screen.Renderer(), current, reinterpret_cast<SDL_Vertex*>(corners.data()),
                     int(corners.size()), indices.data(), int(indices.size()));
  if (isLight) Blend(SDL_BLENDMODE_BLEND);
  corners.clear();
  indices.clear();
}

void Painter::Blend(int mode) {
  // SDL takes the mode of a textured batch from the texture, and that of a plain one from the
  // renderer.
  if (current)
    SDL_SetTextureBlendMode(current, SDL_BlendMode(mode));
  else
    SDL_SetRenderDrawBlendMode(screen.Renderer(), SDL_BlendMode(mode));
}

void Painter::SetLight(bool on) {
  // What was gathered so far still belongs to the old mode.
  Flush();
  isLight = on;
}

// `shrink` says how many texture pixels fall on one screen pixel along a side. Another value may
// lead to another version of the same texture, which also ends the batch.
void Painter::Use(Texture* texture, float shrink) {
  source = texture;
  SDL_Texture* next = texture ? texture->OnCard(screen, shrink) : nullptr;
  if (next == current) return;
  // Flush() draws with `current`, so it has to run before that changes.
  Flush();
  current = next;
}

void Painter::PushClip(const Rect& box) {
  Flush();
  // Cutting the new box with the one below it means that an inner clip can never show more than
  // the outer one.
  clips.push_back(clips.back().Intersection(box));
  ApplyClip();
}

void Painter::PopClip() {
  Flush();
  clips.pop_back();
  ApplyClip();
}

void Painter::ApplyClip() {
  const Rect& clip = clips.back();
  int left = int(std::round(clip.x)), right = int(std::round(clip.x + clip.width));
  // SDL counts from the top: on a screen 600 high, a clip at y = 100 that is 200 high reaches from
  // 300 to 500. The edges are rounded and not the size, so that clips with a common edge meet.
  int top = int(std::round(height - clip.y - clip.height)),
      bottom = int(std::round(height - clip.y));
  SDL_Rect area{left, top, right - left, bottom - top};
  SDL_RenderSetClipRect(screen.Renderer(), &area);
}

void Painter::Quad(Texture* texture, const Rect& part, const Vec2 (&at)[4], Pixel color) {
  // Invisible boxes leave before Use(), and so do not break up a batch.
  if (color.a == 0) return;
  float shrink = 1;
  if (texture && texture->HasSmallVersions()) {
    // The cross product gives the area of a turned box too. If 256 x 256 texture pixels land on 64
    // x 64 of the screen, shrink is the root of 65536 / 4096, which is 4. A box without area draws
    // nothing and must not reach the division.
    float texels = std::abs(part.width * part.height) * texture->Width() * texture->Height();
    Vec2 across = at[1] - at[0], up = at[3] - at[0];
    float area = std::abs(across.x * up.y - across.y * up.x);
    if (area <= 0) return;
    shrink = std::sqrt(texels / area);
  }
  Use(texture, shrink);
  const Rect box = Rect::Between(at[0], at[2]);
  const bool isUpright = at[0].x == at[3].x && at[0].y == at[1].y;
  // Only an upright box can be cut by moving its edges; a turned one goes out whole, whatever its
  // size.
  if (texture && isUpright && (box.width > Clip().width || box.height > Clip().height))
    AddVisible(*texture, part, box, color);
  else
    AddQuad(part, at, color);
}

// Without a graphics card the library would stretch all of a picture that is larger than the view.
// Cut between the texture's pixels, it does not shake when the view moves.
void Painter::AddVisible(const Texture& texture, const Rect& part, const Rect& box, Pixel color) {
  const Rect& clip = Clip();  // and a pixel around it: the library cuts off fractions
  const Rect visible = box.Intersection({clip.x - 1, clip.y - 1, clip.width + 2, clip.height + 2});
  if (visible.width <= 0 || visible.height <= 0) return;
  const float columns = part.width * float(texture.Width());
  const float rows = part.height * float(texture.Height());
  const Vec2 begin = visible.Min() - box.Min(), end = visible.Max() - box.Min();
  // The cut moves outwards to the next texture pixel. If a box 1000 wide shows 100 columns and is
  // visible from 255 to 505, that is columns 25.5 to 50.5, so 0.25 to 0.51 of it is drawn.
  const Vec2 low{std::floor(begin.x / box.width * columns) / columns,
                 std::floor(begin.y / box.height * rows) / rows};
  const Vec2 high{std::ceil(end.x / box.width * columns) / columns,
                  std::ceil(end.y / box.height * rows) / rows};
  const Vec2 from = box.At(low), to = box.At(high);
  AddQuad(Part(part, Rect::Between(low, high)), {from, {to.x, from.y}, to, {from.x, to.y}}, color);
}

// The drawing library counts from the top and refuses a whole batch for one texture position that a
// rounding error took beyond the edge.
inline Vertex Painter::Corner(Vec2 at, Pixel color, Vec2 uv) const {
  // Adding a half rounds to the nearest: 255 at opacity 0.5 becomes 128. Since the texture
  // position is clamped below, a texture that repeats has to be cut by Tiled() first.
  if (opacity < 1) color.a = uint8_t(float(color.a) * opacity + 0.5f);
  return {
      {at.x, height - at.y}, color, {std::clamp(uv.x, 0.f, 1.f), std::clamp(1 - uv.y, 0.f, 1.f)}};
}

void Painter::AddQuad(const Rect& part, const Vec2 (&at)[4], Pixel color) {
  const int first = int(corners.size());
  // Two opposite corners hold both values of u and of v, already turned over and clamped, so the
  // other two corners borrow from them.
  const Vertex low = Corner(at[0], color, part.Min()), high = Corner(at[2], color, part.Max());
  Vertex* corner = Append(corners, 4);
  corner[0] = low;
  corner[1] = {{at[1].x, height - at[1].y}, low.color, {high.uv.x, low.uv.y}};
  corner[2] = high;
  corner[3] = {{at[3].x, height - at[3].y}, low.color, {low.uv.x, high.uv.y}};
  // Without a graphics card, the library knows a box by this diagonal. As two triangles a large one
  // would make it compute past its integers and read beyond the texture.
  int* index = Append(indices, 6);
  // Both triangles share the diagonal from corner 1 to corner 3. With first = 8 the indices are 8
  // 9 11 and 9 10 11.
  for (const int next : {0, 1, 3, 1, 2, 3}) *index++ = first + next;
}

void Painter::Squares(const SpriteData& picture, std::span<const Square> squares) {
  Texture* texture = picture.texture.get();
  if (!texture || squares.empty()) return;
  const Rect part = picture.TextureBox();
  float shrink = 1;
  // The largest square decides for all of them, so that they stay in one batch and it is not drawn
  // too coarse. With a picture 64 wide and a largest half width of 8 pixels, shrink is 64 / 16 =
  // 4. Starting at 1 keeps the divisor above zero.
  if (texture->HasSmallVersions()) {
    float largest = 1;
    for (const Square& square : squares) largest = std::max(largest, square.right.SquaredLength());
    shrink = picture.pixels.width / (2 * std::sqrt(largest));
  }
  Use(texture, shrink);

  int first = int(corners.size());
  Vertex* corner = Append(corners, squares.size() * 4);
  const Vec2 low{part.x, 1 - part.y}, high{part.Max().x, 1 - part.Max().y};
  for (const Square& square : squares) {
    const Vec2 middle{square.middle.x, height - square.middle.y};
    // `up` is `right` after a quarter turn, and both have y turned over for SDL: (5, 0) gives an
    // `up` of (0, -5). The picture therefore always fills a square, whatever its own proportions.
    const Vec2 right{square.right.x, -square.right.y}, up{-square.right.y, -square.right.x};
    Pixel color = square.color;
    if (opacity < 1) color.a = uint8_t(float(color.a) * opacity + 0.5f);
    *corner++ = {middle - right - up, color, low};
    *corner++ = {middle + right - up, color, {high.x, low.y}};
    *corner++ = {middle + right + up, color, high};
    *corner++ = {middle - right + up, color, {low.x, high.y}};
  }
  // `first` walks over the new corners four at a time, and each square takes six indices.
  for (int* index = Append(indices, squares.size() * 6); first < int(corners.size()); first += 4)
    for (const int next : {0, 1, 3, 1, 2, 3}) *index++ = first + next;
}

void Painter::Draw(const Sprite& sprite, const Affine& place, const Color& color) {
  if (!sprite || !sprite->texture) return;
  Rect box = sprite->Box();
  // Not rounded to whole pixels as in Corners(), so a sprite that moves slowly does not jump from
  // pixel to pixel.
  Vec2 at[4] = {place(box.Min()), place({box.x + box.width, box.y}), place(box.Max()),
                place({box.x, box.y + box.height})};
  Quad(sprite->texture.get(), sprite->TextureBox(), at, color);
}

void Painter::Fill(const Rect& box, const Affine& place, const Color& color) {
  Vec2 at[4];
  Corners(box, place, at);
  // A white picture in the glyphs' texture takes on any colour. While that texture is in use, a
  // box drawn with it needs no flush, where one without a texture would.
  const Sprite& white = GlyphAtlas::Get().White();
  if (source == white->texture.get())  // among texts: stays with them
    Quad(white->texture.get(), white->TextureBox(), at, color);
  else
    Quad(nullptr, {}, at, color);
}

void Painter::Stretch(const Sprite& sprite, const Rect& box, const Affine& place,
                      const Color& color) {
  if (sprite && sprite->texture) Stretch(*sprite->texture, sprite->TextureBox(), box, place, color);
}

void Painter::Stretch(Texture& texture, const Rect& part, const Rect& box, const Affine& place,
                      Pixel color) {
  Vec2 at[4];
  Corners(box, place, at);
  Quad(&texture, part, at, color);
}

void Painter::Slice(const Sprite& sprite, const Rect& box, const Affine& place, const Color& color,
                    float scale) {
  if (!sprite || !sprite->texture) return;
  const auto& border = sprite->border;
  const Rect& pixels = sprite->pixels;
  // A box smaller than its borders shrinks them.
  float wide = (border.left + border.right) * scale, tall = (border.bottom + border.top) * scale;
  // Borders of 10 and 10 at scale 2 want 40 units. In a box 30 wide fitX is 2 * 30 / 40 = 1.5, so
  // each border gets 15 and the middle column, now 0 wide, is skipped below.
  float fitX = scale * (wide > box.width ? box.width / wide : 1);
  float fitY = scale * (tall > box.height ? box.height / tall : 1);
  float x[4] = {0, border.left * fitX, box.width - border.right * fitX, box.width};
  float y[4] = {0, border.bottom * fitY, box.height - border.top * fitY, box.height};
  float u[4] = {0, border.left / pixels.width, 1 - border.right / pixels.width, 1};
  float v[4] = {0, border.bottom / pixels.height, 1 - border.top / pixels.height, 1};
  Rect whole = sprite->TextureBox();
  Pixel pixel = color;
  if (pixel.a == 0 || scale <= 0) return;
  // One sprite pixel covers scale * place.y.Length() pixels of the screen; shrink is the inverse
  // of that. A scale of 0 has already returned.
  Use(sprite->texture.get(), 1 / (scale * place.y.Length()));
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      Rect piece{box.x + x[column], box.y + y[row], x[column + 1] - x[column], y[row + 1] - y[row]};
      if (piece.width <= 0 || piece.height <= 0) continue;
      Rect part = Part(whole, Rect::Between({u[column], v[row]}, {u[column + 1], v[row + 1]}));
      Vec2 at[4];
      Corners(piece, place, at);
      AddQuad(part, at, pixel);
    }
  }
}

void Painter::Triangles(Texture* texture, std::span<const Vertex> from,
                        std::span<const int> order) {
  Use(texture, 1);
  // The caller's indices count from its own first corner, so they are moved by the number of
  // corners already in the batch.
  const int first = int(corners.size());
  Vertex* next = Append(corners, from.size());
  for (const Vertex& corner : from) *next++ = Corner(corner.at, corner.color, corner.uv);
  int* nextIndex = Append(indices, order.size());
  for (const int index : order) *nextIndex++ = first + index;
}

namespace {

// A convex piece of a triangle. Each straight cut adds at most one corner, and Tiled() cuts four
// times, so 3 + 4 = 7 corners fit.
struct Polygon {
  Vertex corners[8];
  int count = 0;

  // What lies on one side of u or v = limit.
  Polygon CutAt(float Vec2::*axis, float limit, float side) const {
    // With side 1 it keeps what is at or below the limit, with -1 what is at or above it. The
    // order around the edge stays the same.
    Polygon rest;
    for (int i = 0; i < count; ++i) {
      const Vertex &a = corners[i], &b = corners[(i + 1) % count];
      float da = (limit - a.uv.*axis) * side, db = (limit - b.uv.*axis) * side;
      if (da >= 0) rest.corners[rest.count++] = a;
      // Only an edge that truly crosses the limit gets a new corner; one that lies on it was kept
      // above and would otherwise appear twice. With da = 0.25 and db = -0.75 the new corner is a
      // quarter of the way from a to b.
      if ((da > 0 && db < 0) || (da < 0 && db > 0))
        rest.corners[rest.count++] = Mix(a, b, da / (da - db));
    }
    return rest;
  }
  static Vertex Mix(const Vertex& a, const Vertex& b, float t) {
    auto mix = [t](uint8_t x, uint8_t y) { return uint8_t(x + (y - x) * t + 0.5f); };
    return {Lerp(a.at, b.at, t),
            {mix(a.color.r, b.color.r), mix(a.color.g, b.color.g), mix(a.color.b, b.color.b),
             mix(a.color.a, b.color.a)},
            Lerp(a.uv, b.uv, t)};
  }
  bool Touches(const Rect& box) const {
    // Compares only the box around the polygon, so it may say yes to one that passes by a corner,
    // but never no to one that overlaps. It needs at least one corner.
    Vec2 low = corners[0].at, high = low;
    for (int i = 1; i < count; ++i) {
      low = {std::min(low.x, corners[i].at.x), std::min(low.y, corners[i].at.y)};
      high = {std::max(high.x, corners[i].at.x), std::max(high.y, corners[i].at.y)};
    }
    return low.x < box.x + box.width && high.x > box.x && low.y < box.y + box.height &&
           high.y > box.y;
  }
};

// Twice the area of the triangle; the factor cancels out where two of these are divided.
float Area(Vec2 ab, Vec2 ac) { return std::abs(ab.x * ac.y - ab.y * ac.x); }

// How many of the texture's pixels come to lie beside each other on one of the screen.
float Shrinking(const Texture& texture, const Vertex& a, const Vertex& b, const Vertex& c) {
  const float onScreen = Area(b.at - a.at, c.at - a.at);
  const float texels =
      Area(b.uv - a.uv, c.uv - a.uv) * float(texture.Width()) * float(texture.Height());
  return onScreen > 0 ? std::sqrt(texels / onScreen) : 1;
}

// How much of the texture's width and height may be drawn at once. Without a graphics card, the
// library multiplies a triangle's area by the texture's size in 32 bits, and would read beyond it.
float SafePart(const Texture& texture, std::span<const Vertex> from, std::span<const int> order) {
  constexpr float leastPart = 1 / 64.f;
  // For a texture 256 wide and high this is 2^20 = 1048576. A triangle with an area of 4000000
  // that shows the texture once is too large whole, but a part of 0.5 leaves 1000000, which fits.
  const float largestArea = float(1 << 28) / float(std::max(texture.Width(), texture.Height()));
  float part = 1;
  for (size_t i = 0; i + 2 < order.size(); i += 3) {
    const Vertex &a = from[order[i]], &b = from[order[i + 1]], &c = from[order[i + 2]];
    const float area = Area(b.at - a.at, c.at - a.at);
    if (area <= largestArea) continue;
    // No area on the texture makes this infinite, and the part then falls to its least value.
    // Halving keeps the part a power of two, so steps of it land exactly on the whole numbers
    // where the texture begins anew.
    const float ofWholeTexture = area / Area(b.uv - a.uv, c.uv - a.uv);
    while (part > leastPart && part * part * ofWholeTexture > largestArea) part /= 2;
  }
  return part;
}

}  // namespace

// The drawing library cannot repeat a texture, so triangles are cut where it begins anew.
void Painter::Tiled(Texture& texture, std::span<const Vertex> from, std::span<const int> order) {
  if (order.size() < 3) return;
  // The first triangle chooses the version of the texture for all of them, so that they can share
  // a batch.
  Use(&texture, Shrinking(texture, from[order[0]], from[order[1]], from[order[2]]));
  const float part = SafePart(texture, from, order);
  for (size_t i = 0; i + 2 < order.size(); i += 3) {
    Polygon triangle{{from[order[i]], from[order[i + 1]], from[order[i + 2]]}, 3};
    auto [a, b, c] =
        std::tie(triangle.corners[0].uv, triangle.corners[1].uv, triangle.corners[2].uv);
    if (!triangle.Touches(Clip())) continue;
    float right = std::max({a.x, b.x, c.x}), top = std::max({a.y, b.y, c.y});
    // Starts at a whole number, so that every cut lies on a multiple of `part`. Strips are cut
    // along u first and then along v, and what lies outside the clip is dropped before more work
    // goes into it.
    for (float u = std::floor(std::min({a.x, b.x, c.x})); u < right; u += part) {
      Polygon column = triangle.CutAt(&Vec2::x, u, -1).CutAt(&Vec2::x, u + part, 1);
      if (column.count < 3 || !column.Touches(Clip())) continue;
      for (float v = std::floor(std::min({a.y, b.y, c.y})); v < top; v += part) {
        Polygon tile = column.CutAt(&Vec2::y, v, -1).CutAt(&Vec2::y, v + part, 1);
        if (tile.count < 3 || !tile.Touches(Clip())) continue;
        int first = int(corners.size());
        // Taken from where the tile starts and not from each corner. A tile from 2.5 to 3 becomes
        // 0.5 to 1, while its right edge by itself would have become 0.
        const Vec2 begin{std::floor(u), std::floor(v)};
        for (int k = 0; k < tile.count; ++k) {
          const Vertex& corner = tile.corners[k];
          corners.push_back(Corner(corner.at, corner.color, corner.uv - begin));
          // A fan around the first corner, which works because the piece is convex: five corners
          // give 0 1 2, 0 2 3 and 0 3 4.
          if (k >= 2) indices.insert(indices.end(), {first, first + k - 1, first + k});
        }
      }
    }
  }
}
