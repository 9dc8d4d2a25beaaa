#pragma once
#include <optional>
#include <vector>

#include "engine/vector.h"

class BoxCollider;
class Grid;

// Finds the ways of ships on a sea map, which the scene's grid and the map's sea box name.
class ServerGridPathfinder {
 public:
  // Plans a way of at most `maxSteps` cells; see RoutePlanner.
  static bool TryBuildRoute(const Grid* grid, const BoxCollider* sea, Cell from, Cell to,
                            std::optional<Cell> previous, std::vector<Cell>& route, int maxSteps);
  static bool IsBlocked(const Grid* grid, const BoxCollider* sea, Cell cell);
  // The cell itself if a ship may enter it, else the first such cell on the rings around it.
  static std::optional<Cell> TryFindNearestFree(const Grid* grid, const BoxCollider* sea,
                                                Cell desired, int maxRadius);
};
