#include "client/view/sea_edge.h"

#include <algorithm>
#include <cmath>

#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/object.h"

static const Registered<SeaEdge> registered;

static constexpr int cellsOutwards = 4;  // from the sea outwards, beyond what any view reaches
static constexpr float cell = 7;         // units

// Darker at once, so that the edge is plain to see, and more so farther out.
static Pixel ShadeAt(float distance) {
  const float brightness = std::lerp(0.6f, 0.22f, std::min(distance / cell, 1.f));
  return Color{brightness * 0.95f, brightness, brightness * 1.08f, 1};
}

void SeaEdge::UpdateSeaBounds(BoxCollider& sea) {
  corners.clear();
  triangles.clear();
  const Object* map = sea.GetObject().Parent();
  const Object* water = map ? map->Child("sea") : nullptr;
  const auto* picture = water ? water->Get<SpriteRenderer>() : nullptr;
  if (!picture || !picture->GetSprite()) return;
  SetTexture(picture->GetSprite()->texture);  // it repeats without a seam
  const Bounds bounds = picture->WorldBounds();
  GetObject().SetPosition(bounds.center);

  const float reach = bounds.halfSize.x;
  std::vector<float> lines;  // of a square grid that has the sea as a hole
  for (int i = cellsOutwards; i >= 0; --i) lines.push_back(-reach - cell * float(i));
  for (float at = cell - reach; at < reach; at += cell) lines.push_back(at);
  for (int i = 0; i <= cellsOutwards; ++i) lines.push_back(reach + cell * float(i));
  const int count = int(lines.size());
  for (int row = 0; row < count; ++row)
    for (int column = 0; column < count; ++column) {
      const Vec2 at{lines[size_t(column)], lines[size_t(row)]};
      const float distance = std::max(std::abs(at.x), std::abs(at.y)) - reach;
      corners.push_back({at, ShadeAt(distance), at / (2 * reach) + Vec2{0.5f, 0.5f}});
      const auto isInside = [&](int line) {
        return line > cellsOutwards && line < count - cellsOutwards;
      };
      if (row == 0 || column == 0 || (isInside(row) && isInside(column))) continue;
      const int corner = int(corners.size()) - 1, below = corner - count;
      triangles.insert(triangles.end(), {below - 1, below, corner, below - 1, corner, corner - 1});
    }
}
