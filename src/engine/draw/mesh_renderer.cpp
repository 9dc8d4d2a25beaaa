/*
 * Draws a list of coloured triangles, with a repeating texture if there is one. OnCreate() loads
 * the texture and, if a size is set, has SetBox() replace corners and triangles with a grid.
 * OnUpdate() moves only textureShift; Draw() adds it while it copies the corners to onScreen, so
 * the originals stay in the object's space.
 */
#include "engine/draw/mesh_renderer.h"

#include <cmath>

#include "engine/fields.h"
#include "engine/world.h"

static const Registered<MeshRenderer> registered;

void MeshRenderer::Fields(FieldVisitor& field) {
  Visual::Fields(field);
  field("texture", texturePath);
  field("size", size);
  field("tile", tile);
  field("patch", patch);
  field("drift", drift);
}

void MeshRenderer::OnCreate() {
  Visual::OnCreate();
  if (GetWorld().headless) return SetEnabled(false);
  if (Sprite picture = Sprites::Load(texturePath)) texture = picture->texture;
  if (size != Vec2()) SetBox(size, tile);
}

void MeshRenderer::OnUpdate() {
  if (drift == Vec2()) return;
  // Kept small: large numbers would drift in jerks.
  textureShift += drift * float(GetWorld().deltaTime);
  // In a repeating texture a shift by a whole width shows nothing, so the fraction is enough: 1.25
  // becomes 0.25, and -0.25 becomes 0.75.
  textureShift = {textureShift.x - std::floor(textureShift.x),
                  textureShift.y - std::floor(textureShift.y)};
}

void MeshRenderer::SetBox(Vec2 box, Vec2 repeat, const Color& color) {
  // Rounded up, so no cell is larger than a patch: a box 5 wide with patches of 2 gets 3 columns.
  const int columns = patch > 0 ? int(std::ceil(box.x / patch)) : 1;
  const int rows = patch > 0 ? int(std::ceil(box.y / patch)) : 1;
  corners.clear();
  triangles.clear();
  for (int row = 0; row <= rows; ++row) {
    for (int column = 0; column <= columns; ++column) {
      const Vec2 at{(float(column) / float(columns) - 0.5f) * box.x,
                    (float(row) / float(rows) - 0.5f) * box.y};
      Vertex corner{at, color, {at.x / repeat.x, at.y / repeat.y}};
      if (patch > 0) Vary(corner);
      corners.push_back(corner);
      if (row == 0 || column == 0) continue;
      // The corner under this one came columns + 1 earlier. With one column, the fourth corner has
      // last = 3 and below = 1, which gives the triangles 0 1 3 and 0 3 2.
      const int last = int(corners.size()) - 1, below = last - columns - 1;
      triangles.insert(triangles.end(), {below - 1, below, last, below - 1, last, last - 1});
    }
  }
}

void MeshRenderer::Vary(Vertex& corner) const {
  const Vec2 at = corner.at / patch;
  corner.uv +=
      Vec2{std::sin(at.y * 1.1f + at.x * 0.6f), std::sin(at.x * 0.9f - at.y * 0.5f)} * 0.08f;
  // Between 0.3 and 1, so the texture thins out but does not vanish.
  const float strength = 0.65f + 0.35f * std::sin(at.x * 1.9f + 2 * std::sin(at.y * 0.7f)) *
                                     std::sin(at.y * 2.3f + 2 * std::sin(at.x * 0.8f));
  corner.color.a = uint8_t(float(corner.color.a) * strength);
}

Rect MeshRenderer::LocalBox() const {
  if (corners.empty()) return {};
  Vec2 low = corners[0].at, high = low;
  for (const Vertex& corner : corners) {
    low = {std::min(low.x, corner.at.x), std::min(low.y, corner.at.y)};
    high = {std::max(high.x, corner.at.x), std::max(high.y, corner.at.y)};
  }
  return Rect::Between(low, high);
}

void MeshRenderer::Draw(Painter& painter, const Affine& toScreen) const {
  onScreen.clear();
  for (const Vertex& corner : corners) {
    const Pixel& c = corner.color;
    Color color{c.r / 255.f, c.g / 255.f, c.b / 255.f, c.a / 255.f};
    onScreen.push_back({toScreen(corner.at), color * Tint(), corner.uv + textureShift});
  }
  if (texture)
    painter.Tiled(*texture, onScreen, triangles);
  else
    painter.Triangles(nullptr, onScreen, triangles);
}
