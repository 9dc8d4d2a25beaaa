/*
 * Moves a ship along a list of cells, one timed step after the other. Each step runs from the end
 * of the last to a point in the next cell, and callers repeat the sailing call until it returns
 * false. A route can be joined to a newer one without disturbing the step under way.
 */
#include "world/sailing_route.h"

#include <algorithm>

static constexpr float shortestStep = 0.001f;  // seconds

float SailingPace::SecondsBetween(Vec2 a, Vec2 b) const {
  // The distance between two neighbouring centres is the length of one cell.
  const float cell = Distance(grid.Center({}), grid.Center({1, 0}));
  return std::max(Distance(a, b) / cell / cellsPerSecond, shortestStep);
}

void SailingRoute::Begin(Cell leftCell, Vec2 start, std::span<const Cell> route, float firstStep,
                         const CellGrid& grid) {
  cells.assign(route.begin(), route.end());
  next = 0;
  left = leftCell;
  BeginStep(start, firstStep, grid);
}

void SailingRoute::BeginStep(Vec2 start, float seconds, const CellGrid& grid) {
  from = start;
  to = grid.Center(cells[next]);
  // The point is drawn towards the cells on both sides: from (0,0) through (1,0) to (1,1) it is
  // (0.75, 0.25). The last cell is reached at its centre.
  if (next + 1 < cells.size()) to = (grid.Center(left) + to * 2 + grid.Center(cells[next + 1])) / 4;
  elapsed = 0;
  stepTime = std::max(seconds, shortestStep);
  const float length = Distance(from, to);
  // A step of almost no length keeps the old heading and avoids a division by 0.
  if (length > 0.001f) heading = (to - from) / length;
}

void SailingRoute::Stop() {
  cells.clear();
  next = 0;
  previous.reset();
}

bool SailingRoute::SailToNextCell(float& seconds, const SailingPace& pace) {
  if (!IsUnderWay()) return false;
  elapsed += seconds;
  if (elapsed < stepTime) return false;
  // The surplus goes back to the caller: 0.3 s into a step of 0.2 s leaves 0.1 s for the next.
  seconds = elapsed - stepTime;
  previous = left;
  left = cells[next++];
  if (IsUnderWay())
    BeginStep(to, 1 / pace.cellsPerSecond, pace.grid);
  else
    elapsed = stepTime;
  return true;
}

bool SailingRoute::Continue(Cell leftCell, std::span<const Cell> route) {
  if (!IsUnderWay()) return false;
  const auto ahead = cells.begin() + long(next);
  // If the new route's starting cell lies ahead, the old way is kept up to it: 5 6 7 with start 6
  // and route 8 9 becomes 5 6 8 9.
  if (auto meeting = std::find(ahead, cells.end(), leftCell); meeting != cells.end()) {
    cells.erase(meeting + 1, cells.end());
  } else {
    // Otherwise the cell now headed for must be on the new route, which then goes on behind it.
    // Without one, nothing changes.
    auto common = std::find(route.begin(), route.end(), *ahead);
    if (common == route.end()) return false;
    route = route.subspan(size_t(common - route.begin()) + 1);
    cells.erase(ahead + 1, cells.end());
  }
  cells.erase(cells.begin(), cells.begin() + long(next));  // they would pile up on a long voyage
  next = 0;
  cells.insert(cells.end(), route.begin(), route.end());
  return true;
}

float SailingRoute::SecondsLeft(const SailingPace& pace) const {
  // The rest of this step, and a full cell's time for each cell after it.
  return IsUnderWay() ? stepTime - elapsed + float(Ahead().size() - 1) / pace.cellsPerSecond : 0;
}

void SailingRoute::EndOn(Cell cell) {
  auto found = std::find(cells.begin() + long(next), cells.end(), cell);
  if (found != cells.end())
    cells.erase(found + 1, cells.end());
  else if (cells.back() != cell)
    cells.push_back(cell);
}
