#pragma once
#include <algorithm>

#include "engine/draw/shapes.h"

// The shortest way after which at least this much of a box, else all of it, lies in a room. What is
// larger than the room then fills it.
inline Vec2 WayInside(const Rect& box, const Rect& room, Vec2 least) {
  const auto along = [](float from, float size, float roomFrom, float roomSize, float part) {
    part = std::min({part, size, roomSize});
    return std::clamp(from, roomFrom + part - size, roomFrom + roomSize - part) - from;
  };
  return {along(box.x, box.width, room.x, room.width, least.x),
          along(box.y, box.height, room.y, room.height, least.y)};
}
inline Vec2 WayInside(const Rect& box, const Rect& room) {
  return WayInside(box, room, box.Size());
}
