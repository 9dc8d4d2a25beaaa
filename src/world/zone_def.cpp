/*
 * Holds the default chart of neighbouring maps and the geometry of a jump between two of them.
 * IsReached tells when a ship is at an edge, and Arrival turns its place there into one on the
 * opposite side of the next map.
 */
#include "world/zone_def.h"

#include <algorithm>

#include "engine/fields.h"

// Ships keep this far from the corners when they come out.
static constexpr float cornerDistance = 1;

void ZoneDef::Fields(FieldVisitor& field) {
  field("zoneId", zoneId);
  field("rightZone", rightZone);
  field("leftZone", leftZone);
  field("upZone", upZone);
  field("downZone", downZone);
}

std::vector<ZoneDef> DefaultZones() {
  // The order is id, right, left, up, down. Neighbours must name each other: 1-1 has 1-2 on its
  // right, so 1-2 has 1-1 on its left.
  return {
      {"1-1", "1-2", "", "3-1", ""},    {"1-2", "2-1", "1-1", "3-2", ""},
      {"2-1", "2-2", "1-2", "4-1", ""}, {"2-2", "", "2-1", "4-2", ""},
      {"3-1", "3-2", "", "", "1-1"},    {"3-2", "4-1", "3-1", "", "1-2"},
      {"4-1", "4-2", "3-2", "", "2-1"}, {"4-2", "", "4-1", "", "2-2"},
      {"Revor", "", "", "", ""},        {"TropicalMap", "", "", "", ""},
  };
}

const MapEdge* MapEdge::WithSpawnSide(const std::string& side) {
  for (const MapEdge& edge : mapEdges)
    if (side == edge.spawnSide) return &edge;
  return nullptr;
}

bool MapEdge::IsReached(const Bounds& sea, Vec2 ship, float tolerance) const {
  const Vec2 way = ship - sea.center.XY();
  // One part of outwards is 0, so only the half size across the edge remains. With 50 and a
  // tolerance of 2 the edge counts as reached from 48 on.
  const float room = std::abs(outwards.x) * sea.halfSize.x + std::abs(outwards.y) * sea.halfSize.y;
  return way.x * outwards.x + way.y * outwards.y >= room - tolerance;
}

Vec2 MapEdge::Arrival(const Bounds& from, const Bounds& to, Vec2 ship, float inset) const {
  // Scales the place along the edge to the next map: 30 of 60 becomes 20 of 40. A ship in the
  // corner would land at 40 and is held at 39. A box with almost no extent gives the middle and
  // avoids a division by zero.
  auto along = [&](float Vec3::*axis, float place) {
    const float share =
        from.halfSize.*axis > 0.005f ? (place - from.center.*axis) / from.halfSize.*axis : 0;
    const float reach = std::max(to.halfSize.*axis - cornerDistance, 0.f);
    return to.center.*axis + std::clamp(share * to.halfSize.*axis, -reach, reach);
  };
  if (outwards.x)
    return {to.center.x - outwards.x * (to.halfSize.x - inset), along(&Vec3::y, ship.y)};
  return {along(&Vec3::x, ship.x), to.center.y - outwards.y * (to.halfSize.y - inset)};
}
