#pragma once
#include <array>
#include <string>
#include <vector>

#include "engine/vector.h"

class FieldVisitor;

// A sea map and the maps that lie beyond its edges; an empty one means open sea without an exit.
struct ZoneDef {
  std::string zoneId = "1-1", rightZone, leftZone, upZone, downZone;
  void Fields(FieldVisitor& field);
};

// The maps that the game has when a scene names no others.
std::vector<ZoneDef> DefaultZones();

// An edge of a map, where ships may jump to the next one.
struct MapEdge {
  std::string ZoneDef::*neighbour;
  const char* spawnSide;  // the side of the next map on which they come out
  Vec2 outwards;

  static const MapEdge* WithSpawnSide(const std::string& side);  // none for any other word
  bool IsReached(const Bounds& sea, Vec2 ship, float tolerance) const;
  // Where a ship comes out: as far along the edge as it was, `inset` inside the next map.
  Vec2 Arrival(const Bounds& from, const Bounds& to, Vec2 ship, float inset) const;
};

// In the order in which a ship in a corner takes them.
inline constexpr std::array<MapEdge, 4> mapEdges{{{&ZoneDef::rightZone, "left", {1, 0}},
                                                  {&ZoneDef::leftZone, "right", {-1, 0}},
                                                  {&ZoneDef::upZone, "bottom", {0, 1}},
                                                  {&ZoneDef::downZone, "top", {0, -1}}}};
