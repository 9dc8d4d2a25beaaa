#include "protocol/ship_route_update_message.h"

PackedRoute::PackedRoute(std::span<const Cell> route) : count(std::min(route.size(), maxCells)) {
  std::copy_n(route.begin(), count, cells.begin());
}

void WriteValue(Writer& out, const PackedRoute& route) {
  out.WriteFixed(int32_t(route.Cells().size() * 2));
  for (Cell cell : route.Cells()) out.WriteFixed(cell.x), out.WriteFixed(cell.y);
}

void ReadValue(Reader& in, PackedRoute& route) {
  const auto numbers = in.ReadFixed<int32_t>();
  if (numbers < 0 || size_t(numbers) > PackedRoute::maxCells * 2 || numbers % 2)
    throw WireError("route of an impossible length");
  route.count = size_t(numbers) / 2;
  for (size_t i = 0; i < route.count; ++i) {
    const auto x = in.ReadFixed<int32_t>();
    route.cells[i] = {x, in.ReadFixed<int32_t>()};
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
