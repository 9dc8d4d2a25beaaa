#pragma once
#include "engine/vector.h"

class Object;
class WorldText;

// Names, bars and numbers keep their size on the screen whatever the camera's zoom, and grow with
// the screen as menus do.

float LabelPixel();  // the size in world units of a pixel on a screen 720 high
float LabelScale();  // the same of a unit in which labels are measured

// Where a label with this offset has its place, from the ship: the labels begin right below its
// hull.
Vec2 LabelPlace(const Object& ship, const Vec3& offset, float scale);

// How many of a ship's own units a world unit is. A ship hidden by a scale of 0 counts as unscaled.
Vec2 UnitsOfShip(const Object& ship);

// A line of text below a ship, and its place whenever the scale has changed.
WorldText& AddLabel(Object& ship, const char* name, float fontSize, int order);
void PlaceLabel(Object& label, const Vec3& offset, float scale);
