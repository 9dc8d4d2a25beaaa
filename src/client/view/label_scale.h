#pragma once
#include "engine/vector.h"

class Object;

// The size in world units of one unit of what floats over ships, so that names and bars keep their
// size on the screen whatever the camera's zoom and the size of the view.
float LabelScale();

// Where a label with this offset has its place, from the ship. Close up it would lie on the hull:
// all labels then move below that.
Vec2 LabelPlace(const Vec3& offset, float scale);

// How many of a ship's own units a world unit is. A ship hidden by a scale of 0 counts as unscaled.
Vec2 UnitsOfShip(const Object& ship);
