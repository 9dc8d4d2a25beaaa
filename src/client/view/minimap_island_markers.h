#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/draw/painter.h"
#include "engine/ui/graphic.h"
#include "world/map_followers.h"

// Filled shapes, each star-shaped around the average of its points. These are fractions of the
// graphic's rectangle, so the shapes grow with it.
class MinimapIslandGraphic : public Graphic {
 public:
  MinimapIslandGraphic() { pointerTarget = false; }
  void SetPolygons(const std::vector<std::vector<Vec2>>& polygons);

  void Draw(Painter& painter, const RectFrame& frame, const Color& shade) override;

 private:
  std::vector<Vec2> corners;
  std::vector<int> triangles;
  std::vector<Vertex> onScreen;
};

// Draws the islands of the current map on the minimap, under everything that moves there.
class MinimapIslandMarkers : public Component, public MapView {
 public:
  void UpdateSeaBounds(BoxCollider& sea) override;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  Ref<RectTransform> islandsRoot;
  Color islandColor{0.72f, 0.52f, 0.27f, 0.92f};
  Ref<MinimapIslandGraphic> islandGraphic;
};
