/*
 * Measures how long it takes to build the navigation grid of a sea with seven islands, and to plan
 * routes across it. Both benchmarks use the same made-up islands. The grid and the voyages are
 * prepared before the timed loop of the second, so that only the planning counts there.
 */
#include "world/route_planner.h"

#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

#include "world/island_outline.h"
#include "world/navigation_grid.h"

// Each shore has 24 points, 15 degrees apart, on a flattened ring. Every third point lies further
// in, which gives eight bays.
static std::vector<IslandOutline> SevenIslands() {
  std::vector<IslandOutline> islands;
  for (Vec2 center : {Vec2{-15, -15}, {0, -14}, {15, -12}, {-12, 0}, {13, 4}, {-14, 15}, {4, 14}}) {
    std::vector<Vec2> shore;
    for (int i = 0; i < 24; ++i) {
      float angle = float(i * std::numbers::pi / 12), radius = i % 3 ? 4.5f : 3.5f;
      shore.push_back(center + radius * Vec2{std::cos(angle), 0.7f * std::sin(angle)});
    }
    islands.emplace_back(shore);
  }
  return islands;
}
static const Bounds Sea = Bounds::Between({-29.86f, -29.86f}, {29.86f, 29.86f});

static void BuildChart(benchmark::State& state) {
  auto islands = SevenIslands();
  for (auto _ : state) benchmark::DoNotOptimize(ServerNavigationGrid({}, Sea, islands));
}
BENCHMARK(BuildChart)->Unit(benchmark::kMicrosecond);

// Clicks up to `range` units away, as players make them; 60 is anywhere on the map.
static void PlanVoyage(benchmark::State& state) {
  auto islands = SevenIslands();
  ServerNavigationGrid sea({}, Sea, islands);
  // The fixed seed yields the same voyages in every run, so results can be compared.
  std::mt19937 random(7);
  std::uniform_real_distribution<float> anywhere(-29, 29);
  std::vector<std::pair<Cell, Cell>> voyages;
  while (voyages.size() < 1000) {
    Vec2 from{anywhere(random), anywhere(random)}, to{anywhere(random), anywhere(random)};
    Cell start = CellGrid().At(from), end = CellGrid().At(to);
    // Pairs without a connection are drawn again, so no voyage is hopeless from the start.
    if (Distance(from, to) <= float(state.range()) && sea.AreConnected(start, end))
      voyages.emplace_back(start, end);
  }
  RoutePlanner planner;
  std::vector<Cell> route;
  size_t i = 0, found = 0;
  for (auto _ : state) {
    auto [from, to] = voyages[i++ % voyages.size()];
    found += planner.Plan(sea, from, to, {}, 512, route);
  }
  state.counters["found"] = double(found) / double(state.iterations());
}
BENCHMARK(PlanVoyage)->Arg(12)->Arg(60)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
