#pragma once
#include "engine/vector.h"

class Object;

// The size in world units of one unit of what floats over ships, so that names and bars keep their
// size whatever the camera's zoom, and grow with the screen as menus do.
float LabelScale();

// Where a label with this offset has its place, from the ship: the labels begin right below its
// hull.
Vec2 LabelPlace(const Vec3& offset, float scale);

// How many of a ship's own units a world unit is. A ship hidden by a scale of 0 counts as unscaled.
Vec2 UnitsOfShip(const Object& ship);
