/*
 * Packs a route into its length, its first cell and a two-bit code for each further step, and
 * unpacks it again. The code is an index into `directions`, so the order of that table is part of
 * the format.
 */
#include "protocol/ship_route_update_message.h"

#include <algorithm>

static constexpr std::array<Cell, 4> directions{{{1, 0}, {0, 1}, {-1, 0}, {0, -1}}};
static constexpr size_t stepsPerByte = 4;

PackedRoute::PackedRoute(std::span<const Cell> route) : count(std::min(route.size(), maxCells)) {
  std::copy_n(route.begin(), count, cells.begin());
}

void WriteValue(Writer& out, const PackedRoute& route) {
  const auto cells = route.Cells();
  out.Write(uint32_t(cells.size()));
  if (cells.empty()) return;
  out.Write(cells[0]);
  uint8_t steps = 0;
  for (size_t i = 1; i < cells.size(); ++i) {
    const auto direction = std::ranges::find(directions, cells[i] - cells[i - 1]);
    // The earliest step ends up in the highest bits. From (5,5) over (6,5) to (6,6) the codes are
    // 0 and 1, which gives one byte, 0 << 2 | 1 = 1.
    steps = uint8_t(steps << 2 | (direction - directions.begin()));
    if (i % stepsPerByte == 0 || i + 1 == cells.size()) out.Write(std::exchange(steps, 0));
  }
}

void ReadValue(Reader& in, PackedRoute& route) {
  route.count = in.Read<uint32_t>();
  if (route.count > PackedRoute::maxCells) throw WireError("route of an impossible length");
  if (route.count == 0) return;
  in.Read(route.cells[0]);
  for (size_t first = 1; first < route.count; first += stepsPerByte) {
    const size_t end = std::min(first + stepsPerByte, route.count);
    auto steps = in.Read<uint8_t>();
    // Backwards, since the last step lies in the lowest bits. The cells hold mere differences
    // until the next loop adds them up.
    for (size_t i = end; i-- > first; steps >>= 2) route.cells[i] = directions[steps & 3];
    for (size_t i = first; i < end; ++i) route.cells[i] = route.cells[i - 1] + route.cells[i];
  }
}
