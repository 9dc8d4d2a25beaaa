/*
 * Hands the grid's width and height to a field visitor.
 */
#include "engine/grid.h"

#include "engine/fields.h"

static const Registered<Grid> registered;

void Grid::Fields(FieldVisitor& field) {
  field("width", width);
  field("height", height);
}
