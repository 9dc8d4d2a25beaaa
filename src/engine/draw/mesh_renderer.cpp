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
  textureShift = {textureShift.x - std::floor(textureShift.x),
                  textureShift.y - std::floor(textureShift.y)};
}

void MeshRenderer::SetBox(Vec2 box, Vec2 repeat, const Color& color) {
  corners.clear();
  for (Vec2 corner : {Vec2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
    Vec2 at{corner.x * box.x / 2, corner.y * box.y / 2};
    corners.push_back({at, color, {at.x / repeat.x, at.y / repeat.y}});
  }
  triangles = {0, 1, 2, 0, 2, 3};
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
