#include "client/view/shore_surf.h"

#include <algorithm>
#include <cmath>

#include "engine/colliders.h"
#include "engine/fields.h"

static const Registered<ShoreSurf> registered;

static constexpr float textureLength = 3;  // of the shore, in units
static constexpr float flattening = 0.6f;  // the sea is seen at a slant

void ShoreSurf::Fields(FieldVisitor& field) {
  MeshRenderer::Fields(field);
  field("reach", reach);
}

void ShoreSurf::OnCreate() {
  MeshRenderer::OnCreate();
  const auto* shore = Get<PolylineCollider>();
  if (!IsEnabled() || !shore || shore->points.size() < 3) return;
  const auto& points = shore->points;
  Vec2 middle;
  float length = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    middle += points[i] / float(points.size());
    length += Distance(points[i], points[(i + 1) % points.size()]);
  }
  // The last piece of the texture ends where the first one begins.
  const float scale = std::max(std::round(length / textureLength), 1.f) / length;

  // Three rings: behind the waterline, where the foam is brightest, and where it appears.
  const struct {
    float distance;
    Pixel color;
  } rings[] = {
      {-0.15f, {255, 255, 255, 200}}, {0.35f, {255, 255, 255, 170}}, {1, {255, 255, 255, 0}}};
  float along = 0;
  for (size_t i = 0; i <= points.size(); ++i) {
    const Vec2 point = points[i % points.size()], out = point - middle;
    const Vec2 way = out / std::max(out.Length(), 0.001f) * reach;
    for (const auto& [distance, color] : rings)
      corners.push_back(
          {point + Vec2{way.x, way.y * flattening} * distance, color, {along * scale, distance}});
    along += Distance(point, points[(i + 1) % points.size()]);
    if (i == points.size()) break;
    const int first = int(i) * 3;
    for (int ring = first; ring < first + 2; ++ring)
      triangles.insert(triangles.end(), {ring, ring + 1, ring + 4, ring, ring + 4, ring + 3});
  }
}
