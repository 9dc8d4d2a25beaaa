/*
 * Finds a way in three attempts, from cheap to costly: the straight course, one search to the
 * goal, and a straight course with a separate search around each obstacle. The last keeps its
 * searches small, as each leads only to the water behind the next island. The search and the
 * detour buffer are reused between calls.
 */
#include "world/route_planner.h"

#include <algorithm>

#include "world/navigation_grid.h"

constexpr int DetourMargin = 24;  // cells beyond the box around the detour's ends
constexpr int DetourLookahead = 96;

static bool PlanStraight(const ServerNavigationGrid& sea, Cell from, Cell to,
                         std::vector<Cell>& route) {
  for (Cell cell = from; cell != to;) {
    cell = NextNormalCell(cell, to);
    if (sea.IsBlocked(cell)) return false;
    route.push_back(cell);
  }
  return true;
}

// Ends the detour where the straight course is open again. A long one is looked at more coarsely
// and not to its end.
static void TrimDetour(const ServerNavigationGrid& sea, Cell from, Cell target,
                       std::vector<Cell>& detour) {
  size_t looked = std::min<size_t>(detour.size(), 48);
  // The first 16 cells are looked at one by one, then every second one. If none is suitable, the
  // detour stays whole.
  for (size_t i = 0; i < looked; i += i < 15 ? 1 : 2) {
    Cell before = i == 0 ? from : detour[i - 1];
    Cell next = NextNormalCell(detour[i], target);
    // A straight course that leads back to the cell before would make the ship turn round on the
    // spot.
    if (next == before || sea.IsBlocked(next)) continue;
    detour.resize(i + 1);
    return;
  }
}

// Looks straight ahead for the first water behind the island that can be reached around it.
bool RoutePlanner::FindDetour(const ServerNavigationGrid& sea, Question question) {
  bool metIsland = false;
  Cell ahead = question.from;
  for (int i = 0; i < DetourLookahead && ahead != question.target; ++i) {
    ahead = NextNormalCell(ahead, question.target);
    if (sea.IsBlocked(ahead)) {
      metIsland = true;
    } else if (metIsland) {
      question.to = ahead;
      // Water that can't be reached within the margin and the steps left is passed over, and the
      // look ahead goes on to the next free cell.
      if (!search.Find(sea, question, detour)) continue;
      TrimDetour(sea, question.from, question.target, detour);
      return true;
    }
  }
  return false;
}

bool RoutePlanner::Plan(const ServerNavigationGrid& sea, Cell from, Cell to,
                        std::optional<Cell> previous, int maxSteps, std::vector<Cell>& route) {
  route.clear();
  int distance = StepsBetween(from, to);
  // The distance is the least number of steps, so a longer one can't fit. Connected cells may
  // still need more steps than allowed.
  if (maxSteps < 1 || distance > maxSteps || !sea.AreConnected(from, to)) return false;
  if (PlanStraight(sea, from, to, route)) return true;

  // The margin grows with the distance, from 32 to 96 cells: 100 steps give 24 + 25 = 49.
  int margin = 24 + std::clamp(distance / 4, 8, 72);
  if (search.Find(sea, {from, to, to, previous, maxSteps, margin}, route)) return true;

  for (Cell cell = from; cell != to;) {
    // The shrinking budget also ends a walk that would otherwise go on in circles.
    int stepsLeft = maxSteps - int(route.size());
    if (stepsLeft <= 0) return false;
    Cell next = NextNormalCell(cell, to);
    if (!sea.IsBlocked(next)) {
      route.push_back(next);
    } else {
      if (!FindDetour(sea, {cell, cell, to, previous, stepsLeft, DetourMargin})) return false;
      route.insert(route.end(), detour.begin(), detour.end());
    }
    // The next search has to know the cell before the last one; after a single step that is the
    // start.
    previous = route.size() > 1 ? route[route.size() - 2] : from;
    cell = route.back();
  }
  return true;
}
