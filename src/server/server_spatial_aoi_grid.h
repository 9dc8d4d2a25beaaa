#pragma once

class NetIdentity;

// Knows which objects are in which part of the world.
class ServerSpatialAoiGrid {
 public:
  static void UpdateCell(NetIdentity&) {}
};
