#pragma once
#include "engine/cell_grid.h"
#include "engine/component.h"

// The scene's cell grid. There is one, and everything that sails refers to it.
class Grid : public Component, public CellGrid {
 public:
  void Fields(FieldVisitor& field) override;
};
