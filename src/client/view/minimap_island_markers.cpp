/*
 * Turns the outlines of a map's islands into one mesh on the minimap. OnCreate makes the graphic
 * once, each UpdateSeaBounds rebuilds its corners and triangles as fractions of the rectangle, and
 * Draw only maps these to the screen. In a headless world or without islandsRoot there is no
 * graphic, and a new sea changes nothing.
 */
#include "client/view/minimap_island_markers.h"

#include "client/view/minimap_icons_no_prefab.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "world/island_outline.h"

static const Registered<MinimapIslandGraphic> graphic;
static const Registered<MinimapIslandMarkers> registered;

void MinimapIslandGraphic::SetPolygons(const std::vector<std::vector<Vec2>>& polygons) {
  corners.clear();
  triangles.clear();
  for (const auto& polygon : polygons) {
    if (polygon.size() < 3) continue;
    // The average becomes the hub of a fan. A square as first shape gets corners 0 to 4 with the
    // hub at 0, and triangles 0 1 2, 0 2 3, 0 3 4 and 0 4 1, where the modulo closes the ring.
    Vec2 middle;
    for (Vec2 point : polygon) middle += point / float(polygon.size());
    const int center = int(corners.size()), count = int(polygon.size());
    corners.push_back(middle);
    corners.insert(corners.end(), polygon.begin(), polygon.end());
    for (int i = 0; i < count; ++i)
      triangles.insert(triangles.end(), {center, center + 1 + i, center + 1 + (i + 1) % count});
  }
}

void MinimapIslandGraphic::Draw(Painter& painter, const RectFrame& frame, const Color& shade) {
  onScreen.clear();
  for (Vec2 corner : corners) onScreen.push_back({frame.toScreen(frame.box.At(corner)), shade, {}});
  painter.Triangles(nullptr, onScreen, triangles);
}

void MinimapIslandMarkers::Fields(FieldVisitor& field) {
  field("islandsRoot", islandsRoot);
  field("islandColor", islandColor);
}

void MinimapIslandMarkers::OnCreate() {
  if (GetWorld().headless || !islandsRoot) return SetEnabled(false);
  Object& shapes = GetWorld().Create("MinimapIslandShapes", &islandsRoot->GetObject());
  shapes.SetSiblingIndex(0);
  shapes.Add<RectTransform>().Fill();
  islandGraphic = shapes.Add<MinimapIslandGraphic>();
  islandGraphic->color = islandColor;
}

void MinimapIslandMarkers::UpdateSeaBounds(BoxCollider& sea) {
  if (!islandGraphic) return;
  const Bounds bounds = sea.WorldBounds();
  std::vector<IslandOutline> islands;
  FindIslands(islands);
  std::vector<std::vector<Vec2>> polygons;
  for (IslandOutline& island : islands) {
    if (!island.bounds.Intersects(bounds)) continue;
    // A minimap of size 1 by 1 gives places counted from its middle, so adding a half turns them
    // into fractions counted from the corner.
    for (Vec2& point : island.points)
      point = WorldToMinimap(point, bounds, {1, 1}) + Vec2{0.5f, 0.5f};
    polygons.push_back(std::move(island.points));
  }
  islandGraphic->SetPolygons(polygons);
}
