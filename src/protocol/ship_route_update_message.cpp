#include "protocol/ship_route_update_message.h"

PackedRoute::PackedRoute(std::span<const Cell> route) : count(std::min(route.size(), maxCells)) {
  std::copy_n(route.begin(), count, cells.begin());
}

// Each cell is a step from the one before: two bytes, while routes are most of what clients receive.
void WriteValue(Writer& out, const PackedRoute& route) {
  out.Write(uint32_t(route.Cells().size()));
  Cell last;
  for (Cell cell : route.Cells()) {
    out.Write(cell.x - last.x), out.Write(cell.y - last.y);
    last = cell;
  }
}

void ReadValue(Reader& in, PackedRoute& route) {
  route.count = in.Read<uint32_t>();
  if (route.count > PackedRoute::maxCells) throw WireError("route of an impossible length");
  Cell last;
  for (size_t i = 0; i < route.count; ++i) {
    last.x += in.Read<int32_t>(), last.y += in.Read<int32_t>();
    route.cells[i] = last;
  }
}

void WriteValue(Writer& out, const ShipRouteUpdateMessage& message) {
  out.WriteFixed(message.netId);
  out.WriteFixed(message.version);
  out.WriteFixed(message.fromCell.x);
  out.WriteFixed(message.fromCell.y);
  out.WriteFixed(message.fromCell.z);
  out.Write(message.stepTime);
  out.Write(message.serverDir);
  out.Write(message.progressT);
  out.WriteFixed(message.segIdx);
  out.Write(message.serverTime);
  out.Write(message.serverPos);
  out.Write(message.route);
}

void ReadValue(Reader& in, ShipRouteUpdateMessage& message) {
  message.netId = in.ReadFixed<uint32_t>();
  message.version = in.ReadFixed<int32_t>();
  message.fromCell.x = in.ReadFixed<int32_t>();
  message.fromCell.y = in.ReadFixed<int32_t>();
  message.fromCell.z = in.ReadFixed<int32_t>();
  in.Read(message.stepTime);
  in.Read(message.serverDir);
  in.Read(message.progressT);
  message.segIdx = in.ReadFixed<int32_t>();
  in.Read(message.serverTime);
  in.Read(message.serverPos);
  in.Read(message.route);
}
