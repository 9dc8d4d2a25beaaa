#include "engine/draw/line.h"

#include <algorithm>

#include "engine/world.h"

static const Registered<Line> line;
static const Registered<Trail> trail;

static constexpr float softEdge = 1;      // pixels
static constexpr float longestMiter = 2;  // sharper corners are cut off

Rect Line::LocalBox() const {
  if (points.size() < 2) return {};
  Vec2 low = points[0], high = low;
  for (Vec2 point : points) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  const float around = std::max(width(0), width(1));
  return {low.x - around, low.y - around, high.x - low.x + 2 * around, high.y - low.y + 2 * around};
}

void Line::Draw(Painter& painter, const Affine& toScreen) const {
  float length = 0;
  for (size_t i = 1; i < points.size(); ++i) length += Distance(points[i - 1], points[i]);
  if (isClosed) length += Distance(points.back(), points.front());
  if (length <= 0) return;

  corners.clear();
  triangles.clear();
  const float scale = toScreen.y.Length();
  const size_t count = points.size(), joints = isClosed ? count + 1 : count;
  // The direction of the piece that ends at a point. Points that fall together have none.
  auto arriving = [&](size_t joint) {
    if (joint == 0 && !isClosed) return Vec2();
    const Vec2 way =
        toScreen(points[joint % count]) - toScreen(points[(joint + count - 1) % count]);
    const float distance = way.Length();
    return distance > 0 ? way / distance : Vec2();
  };
  float passed = 0;
  for (size_t joint = 0; joint < joints; ++joint) {
    const Vec2 point = points[joint % count];
    if (joint > 0) passed += Distance(points[joint - 1], point);
    const float along = passed / length;

    const Vec2 before = arriving(joint);
    const Vec2 after = joint + 1 < joints || isClosed ? arriving(joint + 1) : Vec2();
    Vec2 way = before + after;
    if (way == Vec2()) way = before;
    if (way == Vec2()) continue;
    way = way / way.Length();
    const Vec2 one = before == Vec2() ? after : before;
    const float miter = std::min(1 / std::max(way.x * one.x + way.y * one.y, 0.01f), longestMiter);
    const Vec2 aside = Vec2{-way.y, way.x} * miter;

    const float half = width(along) * scale / 2, inner = std::max(half - softEdge / 2, 0.f);
    Color shade = color(along) * Tint();
    shade.a *=
        opacity(along) * std::min(2 * half / softEdge, 1.f);  // thinner than a pixel: fainter
    const Pixel solid = shade, clear(solid.r, solid.g, solid.b, 0);
    const Vec2 at = toScreen(point);
    const float outer = inner + softEdge;
    const int first = int(corners.size());
    corners.insert(corners.end(), {{at + aside * outer, clear},
                                   {at + aside * inner, solid},
                                   {at - aside * inner, solid},
                                   {at - aside * outer, clear}});
    if (first == 0) continue;
    for (int a = first - 4; a < first - 1; ++a)
      triangles.insert(triangles.end(), {a, a + 1, a + 5, a, a + 5, a + 4});
  }
  painter.Triangles(nullptr, corners, triangles);
}

void Trail::OnLateUpdate() {
  const Vec2 here = GetObject().Position().XY();
  const double now = GetWorld().time;
  while (!passed.empty() && passed.back() < now - seconds) {
    passed.pop_back();
    points.pop_back();
  }
  // The first point moves with the object until it has come far enough to leave it behind.
  if (points.size() < 2 || Distance(points[1], here) >= step) {
    points.insert(points.begin(), here);
    passed.insert(passed.begin(), now);
  }
  points[0] = here;
  passed[0] = now;
}

void Trail::Clear() {
  points.clear();
  passed.clear();
}

void Trail::OnDisable() {
  Clear();
  Line::OnDisable();
}
