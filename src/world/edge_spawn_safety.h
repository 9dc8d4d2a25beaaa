#pragma once
#include "engine/vector.h"

class BoxCollider;
class Grid;

// Tells whether a place is clear of the islands, and finds one that is: inside the map's sea box
// and some cells away from every shore. Server and clients use it. The islands are looked up once a
// frame. Without a sea box there is no border; without a grid a point is looked at instead of its
// cell.
class EdgeSpawnSafety {
 public:
  static constexpr float DefaultSpawnClearanceCells = 2.5f;

  static bool IsBlocked(Vec2 point);
  static bool IsBlocked(const Grid* grid, Cell cell);
  static bool IsInsideBounds(const BoxCollider* sea, Vec2 point);

  static bool IsFreeCell(const Grid& grid, const BoxCollider* sea, Cell cell,
                         float clearanceCells = DefaultSpawnClearanceCells);
  static bool IsSafeSpawnPosition(const Grid* grid, const BoxCollider* sea, Vec2 point,
                                  float clearanceCells = DefaultSpawnClearanceCells);

  // The centre of the free cell nearest to the candidate, on the first ring of cells around it that
  // has one; the candidate's own cell when there is none.
  static Vec3 GetSafeGridPosition(const Grid* grid, const BoxCollider* sea, Vec3 candidate,
                                  int maxRadius, float clearanceCells = DefaultSpawnClearanceCells);
  // The same without cells: tries 16 directions at every `step`, which also stands for a cell's
  // size.
  static Vec3 FindNearestFreeWorld(Vec3 candidate, const BoxCollider* sea, float step, int maxSteps,
                                   float clearanceCells = DefaultSpawnClearanceCells);
};
