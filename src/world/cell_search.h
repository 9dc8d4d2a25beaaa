#pragma once
#include <optional>
#include <vector>

#include "engine/vector.h"

class ServerNavigationGrid;

// The next cell of a ship that heads straight for its target: along the longer axis, ties in x.
Cell NextNormalCell(Cell from, Cell target);
int StepsBetween(Cell a, Cell b);  // without islands

// Finds a shortest way between two cells (A*). Of several equally short ones it takes the one that
// a ship heading for `target` would find natural: close to the straight course, never away from the
// target, and not back over the cell that the ship just left. The same question always has the same
// answer. Its memory is kept from search to search.
class CellSearch {
 public:
  struct Question {
    Cell from, to, target;
    std::optional<Cell> previous;
    int maxSteps;
    int margin;  // how far beyond the box around `from` and `to` the way may lead
  };
  // Fills `route` without its start; leaves it empty and returns false when there is none.
  bool Find(const ServerNavigationGrid& sea, const Question& question, std::vector<Cell>& route);

 private:
  struct Node {
    uint32_t search = 0;  // that reached the cell; what older searches left is ignored
    int32_t steps, rank, parent;
    bool closed;
  };
  struct Open {
    int32_t total, rank, steps, index;
    auto operator<=>(const Open&) const = default;
  };
  void BeginSearch(int cells);
  void Reach(int index, int parent, int steps, int rank, int stepsToGo);

  uint32_t search = 0;
  std::vector<Node> nodes;
  std::vector<Open> open;  // a heap, best first; a cell reached again in a better way stands twice
};
