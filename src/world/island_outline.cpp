/*
 * Gathers the shores of the world's islands as polygons and tests points and cells against them.
 * Each test tries the bounding box first and goes through the polygon only if that passes. The box
 * must therefore fit the points, and whoever changes them has to compute it again, as FindIslands
 * does.
 */
#include "world/island_outline.h"

#include "engine/colliders.h"
#include "engine/geometry.h"
#include "engine/text.h"
#include "engine/world.h"

static Bounds BoxAround(const std::vector<Vec2>& shore) {
  Bounds box = BoundsOf(shore);
  box.halfSize += {0.025f, 0.025f};
  return box;
}

IslandOutline::IslandOutline(std::vector<Vec2> shore)
    : points(std::move(shore)), bounds(BoxAround(points)) {}

bool IslandOutline::Contains(Vec2 point) const {
  return bounds.Contains(Vec3(point)) && PolygonContains(points, point);
}

// Measures to the shore from either side, so a point far inside gives false, and so does a
// distance of 0.
bool IslandOutline::IsWithin(float distance, Vec2 point) const {
  Bounds reach{bounds.center, bounds.halfSize + Vec3(distance, distance)};
  return reach.Contains(Vec3(point)) &&
         SquaredDistanceToBorder(point, points) < distance * distance;
}

bool IslandOutline::Blocks(Cell cell, const CellGrid& grid) const {
  // A diamond just inside the cell: a shore that only grazes the cell's border leaves it free.
  Vec2 center = grid.Center(cell);
  // For a step of 1 the corners lie 0.48 from the centre, while the border is at 0.5.
  Vec2 x = 0.48f * (grid.Center(cell + Cell{1, 0}) - center);
  Vec2 y = 0.48f * (grid.Center(cell + Cell{0, 1}) - center);
  const Vec2 diamond[] = {center + x, center + y, center - x, center - y};
  if (!bounds.Intersects(BoundsOf(diamond))) return false;

  if (PolygonContains(points, center)) return true;
  for (Vec2 corner : diamond)
    if (PolygonContains(points, corner)) return true;
  // j trails i and starts at the last point, so the edge that closes the polygon is tested too.
  // Crossings catch a narrow spit that cuts through the cell without covering its centre or
  // corners.
  for (size_t i = 0, j = points.size() - 1; i < points.size(); j = i++)
    for (int side = 0; side < 4; ++side)
      if (SegmentsCross(points[j], points[i], diamond[side], diamond[(side + 1) % 4])) return true;
  return false;
}

void FindIslands(std::vector<IslandOutline>& islands) {
  World& world = World::Current();
  const int islandLayer = world.LayerNamed("island");
  size_t count = 0;
  world.ForEach<PolylineCollider>([&](PolylineCollider& shore) {
    const Object& object = shore.GetObject();
    if (!shore.IsEnabled() || shore.points.size() < 3) return;
    if (object.layer != islandLayer && !ContainsIgnoreCase(object.name, "island")) return;
    // Outlines from the last call are filled again, which reuses their memory; the final resize
    // drops those left over.
    if (count == islands.size()) islands.emplace_back();
    IslandOutline& island = islands[count++];
    shore.GetWorldPoints(island.points);
    island.bounds = BoxAround(island.points);
  });
  islands.resize(count);
}
