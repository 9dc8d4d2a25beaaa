#pragma once
#include "world/cell_search.h"

// Plans the way of a ship, one edge neighbour after the other: straight ahead in open water, else
// the shortest way around the islands, else straight ahead with a detour around each island it
// meets.
class RoutePlanner {
 public:
  // Fills `route` with at most `maxSteps` cells, without the start and ending on `to`. After false
  // it holds nothing of use. `previous` is the cell that the ship came from, if it was under way.
  bool Plan(const ServerNavigationGrid& sea, Cell from, Cell to, std::optional<Cell> previous,
            int maxSteps, std::vector<Cell>& route);

 private:
  using Question = CellSearch::Question;
  bool FindDetour(const ServerNavigationGrid& sea, Question question);

  CellSearch search;
  std::vector<Cell> detour;
};
