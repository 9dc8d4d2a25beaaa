#pragma once
#include <vector>

#include "engine/vector.h"

class NetIdentity;

// Finds the spawned objects near a point without a look at all of them: each is filed under the
// square of the sea where it was last reported. Whoever moves objects on the server calls
// UpdateCell.
class ServerSpatialAoiGrid {
 public:
  static constexpr float CellSize = 32;

  static void Register(NetIdentity& identity) { UpdateCell(identity); }
  static void UpdateCell(NetIdentity& identity);
  static void Unregister(NetIdentity& identity);
  // All in the squares that the range touches, those of other maps and some farther away included.
  static std::vector<NetIdentity*> GetNearby(Vec3 position, float range);
};
