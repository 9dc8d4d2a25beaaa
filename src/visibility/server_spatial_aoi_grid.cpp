/*
 * Files objects in two maps per world: from a square to the objects in it, and from a net id to
 * the square where that object was last filed. UpdateCell moves an entry when the square changes,
 * Unregister removes it, and GetNearby gathers whole squares without measuring distances. The two
 * maps must change together, because the second one is how an object's old square is found.
 */
#include "visibility/server_spatial_aoi_grid.h"

#include <cmath>
#include <unordered_map>

#include "engine/numbers.h"
#include "engine/object.h"
#include "engine/per_world.h"
#include "net/net_identity.h"

namespace {
using Square = uint64_t;

// Rounds down instead of toward zero, so the squares beside the origin keep their size: 31 falls
// into square 0 and -1 into square -1.
int32_t Along(double coordinate) {
  return ToInteger<int32_t>(std::floor(coordinate / double(ServerSpatialAoiGrid::CellSize)));
}
// The cast of y keeps a negative value from spreading its sign bits over x: x = 1, y = -1 gives
// 0x1FFFFFFFF.
Square SquareOf(int64_t x, int64_t y) { return uint64_t(x) << 32 | uint32_t(y); }

struct Sea {
  std::unordered_map<Square, std::vector<Ref<NetIdentity>>> objects;
  std::unordered_map<uint32_t, Square> squares;  // by net id

  void TakeOut(Square square, const NetIdentity& identity) {
    auto found = objects.find(square);
    if (found == objects.end()) return;
    // Entries whose object is gone are swept out along the way.
    std::erase_if(found->second, [&](auto& other) { return !other || other == &identity; });
    if (found->second.empty()) objects.erase(found);
  }
};
const PerWorld<Sea> sea;
}  // namespace

void ServerSpatialAoiGrid::UpdateCell(NetIdentity& identity) {
  if (!identity.NetId()) return;
  const Vec3 position = identity.GetObject().Position();
  const Square square = SquareOf(Along(position.x), Along(position.y));
  auto [known, isNew] = sea->squares.try_emplace(identity.NetId(), square);
  if (!isNew) {
    if (known->second == square) return;
    sea->TakeOut(std::exchange(known->second, square), identity);
  }
  sea->objects[square].push_back(identity);
}

// Must run while the identity still has the net id it was filed under, or nothing is found to
// remove.
void ServerSpatialAoiGrid::Unregister(NetIdentity& identity) {
  auto known = sea->squares.find(identity.NetId());
  if (known == sea->squares.end()) return;
  sea->TakeOut(known->second, identity);
  sea->squares.erase(known);
}

std::vector<NetIdentity*> ServerSpatialAoiGrid::GetNearby(Vec3 position, float range) {
  const double reach = std::max(range, 0.0f);
  std::vector<NetIdentity*> nearby;
  // Counted in 64 bits, which go on behind the last square.
  for (int64_t x = Along(position.x - reach); x <= Along(position.x + reach); ++x)
    for (int64_t y = Along(position.y - reach); y <= Along(position.y + reach); ++y) {
      auto found = sea->objects.find(SquareOf(x, y));
      if (found == sea->objects.end()) continue;
      for (auto& identity : found->second)
        if (identity) nearby.push_back(identity.Get());
    }
  return nearby;
}
