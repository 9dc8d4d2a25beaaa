/*
 * Searches a route with A* over four directions, where each step costs 1 and the estimate is the
 * distance without islands. Find puts the start on the heap through Reach, closes the best open
 * cell again and again, and follows the parents back from the goal. Length is compared before
 * rank, so a natural look never makes a way longer.
 */
#include "world/cell_search.h"

#include <algorithm>
#include <cstdlib>

#include "world/navigation_grid.h"

static int Sign(int value) { return (value > 0) - (value < 0); }

Cell NextNormalCell(Cell from, Cell target) {
  int x = target.x - from.x, y = target.y - from.y;
  // If both cells are the same, both signs are 0 and `from` itself comes back.
  return from + (std::abs(x) < std::abs(y) ? Cell{0, Sign(y)} : Cell{Sign(x), 0});
}

int StepsBetween(Cell a, Cell b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

// How unnatural a step looks; only ways of the same length are compared by it.
static int RankOf(Cell from, Cell next, const CellSearch::Question& question) {
  Cell target = question.target;
  int rank = next == NextNormalCell(from, target) ? -20 : 6;
  if (StepsBetween(next, target) > StepsBetween(from, target)) {
    // Level with the target on an axis, every step along that axis leads away, so it goes
    // unpunished as a way round. From (0, 0) to target (5, 0), the step to (1, 0) ranks -20, to
    // (0, 1) 6 and to (-1, 0) 46.
    bool pastTheTarget = next.x != from.x ? from.x == target.x : from.y == target.y;
    if (!pastTheTarget) rank += 40;
  }
  if (from == question.from && next == question.previous) rank += 1000;
  return rank;
}

void CellSearch::BeginSearch(int cells) {
  if (int(nodes.size()) < cells) nodes.resize(cells);
  // Raising the number makes all older nodes stale without clearing them. When it wraps to 0, the
  // mark of unused nodes, they must be cleared once, or ancient entries would seem current.
  if (++search == 0) {
    std::fill(nodes.begin(), nodes.end(), Node{});
    search = 1;
  }
  open.clear();
}

void CellSearch::Reach(int index, int parent, int steps, int rank, int stepsToGo) {
  Node& node = nodes[index];
  // The other fields mean something only if the node belongs to this search, so that is checked
  // first.
  if (node.search == search &&
      (node.closed || steps > node.steps || (steps == node.steps && rank >= node.rank)))
    return;
  node = {search, steps, rank, parent, false};
  open.push_back({steps + stepsToGo, rank, steps, index});
  std::push_heap(open.begin(), open.end(), std::greater<>());
}

bool CellSearch::Find(const ServerNavigationGrid& sea, const Question& question,
                      std::vector<Cell>& route) {
  route.clear();
  Cell from = question.from, to = question.to;
  int margin = question.margin;
  Cell low{std::min(from.x, to.x) - margin, std::min(from.y, to.y) - margin};
  Cell high{std::max(from.x, to.x) + margin, std::max(from.y, to.y) + margin};

  BeginSearch(sea.Count());
  Reach(sea.Index(from), -1, 0, 0, StepsBetween(from, to));
  while (!open.empty()) {
    std::pop_heap(open.begin(), open.end(), std::greater<>());
    int index = open.back().index;
    open.pop_back();
    Node& node = nodes[index];
    // A leftover entry of a cell that was meanwhile closed in a better way.
    if (node.closed) continue;
    node.closed = true;

    Cell cell = sea.CellAt(index);
    if (cell == to) break;
    // Checked after the goal, so a way of exactly maxSteps cells still counts.
    if (node.steps == question.maxSteps) continue;
    for (Cell step : {Cell{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
      Cell next = cell + step;
      if (next.x < low.x || next.x > high.x || next.y < low.y || next.y > high.y) continue;
      if (sea.IsBlocked(next)) continue;
      Reach(sea.Index(next), index, node.steps + 1, node.rank + RankOf(cell, next, question),
            StepsBetween(next, to));
    }
  }

  const Node& end = nodes[sea.Index(to)];
  // Start and goal in the same cell get this far, but leave the route empty and so return false.
  if (end.search != search || !end.closed) return false;
  for (int i = sea.Index(to); nodes[i].parent >= 0; i = nodes[i].parent)
    route.push_back(sea.CellAt(i));
  std::reverse(route.begin(), route.end());
  return !route.empty();
}
