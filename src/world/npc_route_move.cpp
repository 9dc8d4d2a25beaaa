/*
 * Plans and sails the voyages of a computer ship. On the server a target becomes a list of cells,
 * which the ticks sail until it is used up; while that lasts the ship is listed as an active
 * mover. A new route, a stop, a return home or a new pace is sent as a course. A client begins the
 * same route from that course, sails it with its own frame times and lets the gap between the
 * shown and the true place fade.
 */
#include "world/npc_route_move.h"

#include <algorithm>
#include <cmath>

#include "engine/fields.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "npc/npc_ship.h"
#include "npc/server_entity_tick_manager.h"
#include "visibility/match_distance_interest_management.h"
#include "world/cell_search.h"
#include "world/edge_spawn_safety.h"
#include "world/grid_pathfinder.h"
#include "world/map_zone_manager.h"
#include "world/navigation_grid.h"

static const Registered<NpcRouteMove> registered;

static constexpr int searchedCells = 64;
static constexpr float slowest = 0.01f;      // cells a second
static constexpr float longestDrift = 1.5f;  // a ship that is farther off is put in place
static constexpr float driftTime = 0.25f;    // seconds in which most of it is gone

void NpcRouteMove::Fields(FieldVisitor& field) {
  field("fieldsPerSecond", fieldsPerSecond);
  field("speedMultiplier", speedMultiplier);
  field("maxRouteSteps", maxRouteSteps);
}

void NpcRouteMove::OnCreate() { grid = GetWorld().FindFirst<Grid>(); }

// On the server the chart is drawn here already, so that the first search for a route need not
// wait for it.
void NpcRouteMove::SetSeaBounds(BoxCollider* newBounds) {
  sea.SetBox(newBounds);
  if (IsServerActive()) ServerNavigationGrid::GetOrBuild(grid.Get(), newBounds);
}

void NpcRouteMove::OnServerStart() {
  const auto& ship = *Get<NpcShip>();
  if (!GetSeaBounds()) SetSeaBounds(MapZoneManager::GetMapBounds(ship.mapId));
  Vec3 position = GetObject().Position();
  if (!ship.isGuildIslandTower)
    position = EdgeSpawnSafety::GetSafeGridPosition(grid.Get(), sea.Box(), position, searchedCells);
  // Home is the place after the shift to safe water, so a return never leads back to an unsafe
  // starting point.
  home = position.XY();
  Place(home);
}

float NpcRouteMove::CellsPerSecond() const {
  // Only the multiplier has a floor: 5.5 fields with a multiplier of 0 still give 0.055 cells a
  // second, while 0 fields give 0.
  return fieldsPerSecond * std::max(speedMultiplier.Get(), slowest);
}

void NpcRouteMove::Place(Vec2 position) {
  place = position;
  GetObject().SetPosition(Vec3(place));
}

bool NpcRouteMove::Sail(float seconds) {
  // Each pass takes the time of one finished step off the seconds. At 5.5 cells a second a step
  // lasts 0.18 s, so 0.4 s from the start of a step reach two cells and go 0.04 s into the third.
  bool reachesCell = false;
  while (route.SailToNextCell(seconds, {*grid, pace})) reachesCell = true;
  place = route.Position();
  heading = route.Heading();
  return reachesCell;
}

void NpcRouteMove::Stop() {
  route.Stop();
  ServerEntityTickManager::SetNpcMoverActive(*this, false);
}

void NpcRouteMove::ServerSetTarget(Vec2 worldTarget) {
  if (!ServerOnly()) return;
  const Cell from = grid->At(place);
  const auto to = ServerGridPathfinder::TryFindNearestFree(
      grid.Get(), sea.Box(), sea.NearestCell(*grid, worldTarget), searchedCells);
  // With nowhere to go or no speed the ship stops, whereas a target that is too far leaves the
  // present voyage as it is.
  if (!to || *to == from || CellsPerSecond() < slowest) return ServerStopImmediate();
  if (StepsBetween(from, *to) > maxRouteSteps) return;
  // The same goal needs no new plan. A route that was cut to the packed length ends short of its
  // goal, so asking again plans the next part.
  if (route.IsUnderWay() && route.Ahead().back() == *to) return;

  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  ServerSpikeDiagnostics::RecordNpcRoute();
  // One buffer serves all ships of a world. The route copies the cells before this call ends, so
  // nothing may keep a reference to them.
  static const PerWorld<std::vector<Cell>> cells;
  const bool found = ServerGridPathfinder::TryBuildRoute(
      grid.Get(), sea.Box(), from, *to, route.PreviousCell(), *cells, maxRouteSteps);
  ServerSpikeDiagnostics::RecordNpcRouteMs(sample);
  if (!found) return ServerStopImmediate();

  // Clients are told the whole way at once; a longer one is sailed in parts.
  cells->resize(std::min(cells->size(), PackedRoute::maxCells));
  // The pace is set before the first step is timed and the course is sent, as both must use the
  // same number.
  pace = CellsPerSecond();
  const SailingPace sailing{*grid, pace};
  // The ship may be between two centres, so its first step is timed by the real distance. The list
  // has a cell at the front because start and goal differ.
  route.Begin(from, place, *cells, sailing.SecondsBetween(place, grid->Center(cells->front())),
              *grid);
  heading = route.Heading();
  ServerEntityTickManager::SetNpcMoverActive(*this, true);
  RpcSetRoute(Course());
}

void NpcRouteMove::ServerStopImmediate() {
  // A resting ship sends nothing, so repeated stops cost no messages.
  if (!ServerOnly() || !route.IsUnderWay()) return;
  Stop();
  RpcSetRoute(Course());
}

void NpcRouteMove::ServerReturnHome() {
  if (!ServerOnly()) return;
  Stop();
  Place(home);
  MatchDistanceInterestManagement::NotifyIdentityMoved(*Identity());
  // This is sent for a resting ship too, since its place may have changed.
  RpcSetRoute(Course());
}

void NpcRouteMove::ServerTickMovement(float seconds) {
  // Time that passes while the map sleeps is not made up later.
  if (!Get<NpcShip>()->IsMapAwake()) return;
  const bool reachesCell = Sail(seconds);
  Place(place);
  if (reachesCell) MatchDistanceInterestManagement::NotifyIdentityMoved(*Identity());
  if (!route.IsUnderWay()) return Stop();  // clients arrive by themselves
  // A pace below the slowest is not taken over, because step times are found by dividing by it.
  // The step under way keeps its old duration.
  if (const float now = CellsPerSecond(); now != pace && now >= slowest) {
    pace = now;
    RpcSetRoute(Course());
  }
}

NpcCourse NpcRouteMove::Course() const {
  // The time to the next cell is the unsailed part of the step: 0.2 s at a progress of 0.75 leaves
  // 0.05 s.
  return {place,
          heading,
          route.LeftCell(),
          PackedRoute(route.Ahead()),
          route.StepTime() * (1 - route.Progress()),
          pace,
          NetworkTime()};
}

void NpcRouteMove::WriteSpawnPayload(Writer& out) { out.Write(Course()); }
void NpcRouteMove::ReadSpawnPayload(Reader& in) { OnCourse(in.Read<NpcCourse>()); }

void NpcRouteMove::OnCourse(NpcCourse course) {
  // The shown position is read before anything moves, for the drift below.
  const Vec2 shown = GetObject().Position().XY();
  place = course.place;
  heading = course.heading;
  pace = course.cellsPerSecond;
  route.Stop();
  if (const auto cells = course.route.Cells(); !cells.empty()) {
    route.Begin(course.left, place, cells, course.secondsToNextCell, *grid);
    // Makes up for the time the message took: sent at 10.0 and handled at 10.1, it sails 0.1 s. A
    // client clock that lags counts as no delay.
    Sail(float(std::max(NetworkTime() - course.time, 0.0)));
  }
  sailedUntil = GetWorld().time;
  // Adding the drift to the new place leaves the ship where it was drawn, so a small correction
  // causes no jump.
  drift = shown - place;
  if (drift.Length() > longestDrift) drift = {};
  GetObject().SetPosition(Vec3(place + drift));
}

void NpcRouteMove::OnUpdate() {
  if (IsServerActive() || (!route.IsUnderWay() && drift == Vec2())) return;
  // The clock was set when the course came, so a long rest before it doesn't count as sailing
  // time.
  const auto seconds = float(GetWorld().time - std::exchange(sailedUntil, GetWorld().time));
  if (route.IsUnderWay()) Sail(seconds);
  // A drift of 1 shrinks to 0.37 in 0.25 s. The last remnant is set to exactly zero, or the early
  // return above would never apply to a resting ship.
  drift = drift.Length() < 0.01f ? Vec2() : drift * std::exp(-seconds / driftTime);
  GetObject().SetPosition(Vec3(place + drift));
}

void NpcRouteMove::ClientStopImmediate() {
  route.Stop();
  // The drawn position becomes the place, so that the ship halts where the player sees it.
  place = GetObject().Position().XY();
  drift = {};
}

void NpcRouteMove::MarkHardResyncPending() { drift = {}; }
