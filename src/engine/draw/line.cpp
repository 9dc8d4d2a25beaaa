/*
 * Turns points into triangles in screen pixels, with width and colour following the share of the
 * way covered; a trail feeds its object's recent path into the same drawing. Draw first collects
 * joints, then AddAcross sets four corners at each and ties them to the four before. These lists
 * are scratch space, filled anew by each Draw.
 */
#include "engine/draw/line.h"

#include <algorithm>

#include "engine/world.h"

static const Registered<Line> line;
static const Registered<Trail> trail;

Rect Line::LocalBox() const {
  if (points.size() < 2) return {};
  Vec2 low = points[0], high = low;
  for (Vec2 point : points) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  // A sharp bend pushes the solid edge out to twice half the width, hence the full width on each
  // side.
  const float around = std::max(width(0), width(1));
  return {low.x - around, low.y - around, high.x - low.x + 2 * around, high.y - low.y + 2 * around};
}

void Line::Draw(Painter& painter, const Affine& toScreen) const {
  joints.clear();
  auto add = [&](Vec2 point) {
    const Vec2 at = toScreen(point);
    if (joints.empty()) return joints.push_back({at, 0});
    // Points that coincide on the screen are skipped, since direction() divides by the length of a
    // piece.
    const float way = Distance(joints.back().at, at);
    if (way > 0) joints.push_back({at, joints.back().passed + way});
  };
  for (Vec2 point : points) add(point);
  if (isClosed && !points.empty()) add(points.front());
  if (joints.size() < 2) return;

  corners.clear();
  triangles.clear();
  const size_t last = joints.size() - 1;
  auto direction = [&](size_t piece) {
    const Vec2 way = joints[piece + 1].at - joints[piece].at;
    return way / way.Length();
  };
  for (size_t i = 0; i <= last; ++i) {
    // A closed line ends in a copy of its first joint, so the neighbours wrap around. An open end
    // uses its only piece twice.
    const Vec2 before = direction(i > 0 ? i - 1 : isClosed ? last - 1 : 0);
    const Vec2 after = direction(i < last ? i : isClosed ? 0 : last - 1);
    // Towards the outer side of a bend it is farther; very sharp corners are cut off.
    const Vec2 sum = before + after;
    // Straight on, the sum has length 2 and aside length 1; at a right angle aside is 1.41, which
    // keeps the width even. The floor of 1 takes over for turns beyond 120 degrees.
    const Vec2 aside = Vec2{-sum.y, sum.x} * (2 / std::max(sum.SquaredLength(), 1.f));
    AddAcross(joints[i].at, aside, joints[i].passed / joints[last].passed, toScreen.y.Length());
  }
  painter.Triangles(nullptr, corners, triangles);
}

// Four corners across the line: beside its solid part it fades out within a pixel.
void Line::AddAcross(Vec2 at, Vec2 aside, float along, float scale) const {
  const float pixels = width(along) * scale;
  // 5 pixels give 2 solid and 3 to the clear rim. Below one pixel the solid part has no width, and
  // the line gets fainter instead.
  const float inner = std::max(pixels - 1, 0.f) / 2, outer = inner + 1;
  Color shade = color(along) * Tint();
  shade.a *= opacity(along) * std::min(pixels, 1.f);
  const Pixel solid = shade, clear(solid.r, solid.g, solid.b, 0);
  const int first = int(corners.size());
  corners.insert(corners.end(), {{at + aside * outer, clear},
                                 {at + aside * inner, solid},
                                 {at - aside * inner, solid},
                                 {at - aside * outer, clear}});
  if (first == 0) return;
  // Three bands of two triangles join the previous four corners to the new ones.
  for (int a = first - 4; a < first - 1; ++a)
    triangles.insert(triangles.end(), {a, a + 1, a + 5, a, a + 5, a + 4});
}

void Trail::OnLateUpdate() {
  const Vec2 here = GetObject().Position().XY();
  const double now = GetWorld().time;
  // Newest comes first, so expired points leave from the back. Both lists must change together.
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

// Forgets the path, so that a trail enabled elsewhere does not reach back to its old place.
void Trail::OnDisable() {
  Clear();
  Line::OnDisable();
}
