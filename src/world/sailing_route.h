#pragma once
#include <optional>
#include <span>
#include <vector>

#include "engine/cell_grid.h"

// How fast a ship is at the moment.
struct SailingPace {
  CellGrid grid;
  float cellsPerSecond;  // above 0

  float SecondsBetween(Vec2 a, Vec2 b) const;
};

// A route that is being sailed, every cell in the same time. The ship cuts the corners within its
// cells, so that cells which zigzag along a straight course become that course. The server's ship
// and its replay on every client use the same one. A change of pace counts from the next cell on.
class SailingRoute {
 public:
  // The ship is at `start`, somewhere in the cell `left`, and takes `firstStep` seconds to the
  // first cell.
  void Begin(Cell left, Vec2 start, std::span<const Cell> route, float firstStep,
             const CellGrid& grid);
  void Stop();
  bool IsUnderWay() const { return next < cells.size(); }

  // Sails for `seconds`, but not beyond the next cell: true when it is reached, and `seconds` is
  // then what is left of them.
  bool SailToNextCell(float& seconds, const SailingPace& pace);

  // Continues with a route that has left `left`, if the two meet at a cell ahead. The step that the
  // ship is in stays as it is.
  bool Continue(Cell left, std::span<const Cell> route);
  // Makes this the last cell.
  void EndOn(Cell cell);

  Vec2 Position() const { return Lerp(from, to, Progress()); }
  Vec2 Heading() const { return heading; }
  float Progress() const { return elapsed / stepTime; }  // of the step, 0 to 1
  float StepTime() const { return stepTime; }            // seconds
  float SecondsLeft(const SailingPace& pace) const;
  size_t CellsReached() const { return next; }
  Cell LeftCell() const { return left; }
  const std::optional<Cell>& PreviousCell() const { return previous; }  // left before that one
  std::span<const Cell> Ahead() const { return std::span(cells).subspan(next); }

 private:
  void BeginStep(Vec2 start, float seconds, const CellGrid& grid);

  std::vector<Cell> cells;
  size_t next = 0;  // the cell it heads for
  Cell left;
  std::optional<Cell> previous;
  Vec2 from, to, heading;
  float elapsed = 0, stepTime = 1;
};
