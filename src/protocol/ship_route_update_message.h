#pragma once
#include <array>
#include <span>

#include "net/record.h"

// The next cells of a ship's route, each a neighbour of the one before: 200 at most. Routes are
// most of what clients receive, and a step takes two bits.
class PackedRoute {
 public:
  static constexpr size_t maxCells = 200;

  PackedRoute() = default;
  explicit PackedRoute(std::span<const Cell> route);  // what is too long is cut off
  std::span<const Cell> Cells() const { return {cells.data(), count}; }

 private:
  friend void ReadValue(Reader& in, PackedRoute& route);
  size_t count = 0;
  std::array<Cell, maxCells> cells;
};

// Tells clients where a ship is on its route and where it goes next.
struct ShipRouteUpdateMessage {
  uint32_t netId = 0;
  int32_t version = 0;  // grows; a copy that may overtake its original has a lower one
  Cell fromCell;        // the ship has left it for the first of `route`
  float stepTime = 0;   // seconds that this takes
  float progressT = 0;  // the part of that step which is done, 0 to 1
  double serverTime = 0;
  Vec2 serverPos;
  PackedRoute route;
};

void WriteValue(Writer& out, const PackedRoute& route);
void ReadValue(Reader& in, PackedRoute& route);
