#pragma once
#include "engine/cell_grid.h"
#include "engine/colliders.h"

// Where a ship may sail on its map: the map's sea box, a little widened so that the outermost cells
// count. Without a box there is no border.
class SeaArea {
 public:
  float tolerance = 0.15f;

  void SetBox(BoxCollider* next) { box = next; }
  BoxCollider* Box() const { return box.Get(); }

  bool Contains(Vec2 point) const;
  // The cell of the point, or the nearest one with its centre inside when the point lies beyond.
  Cell NearestCell(const CellGrid& grid, Vec2 point) const;

 private:
  Bounds Widened() const;
  Ref<BoxCollider> box;
};
