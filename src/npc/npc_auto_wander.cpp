/*
 * Gives an idle ship one random course after another. A tick first asks whether the ship is free
 * to sail, then whether its rest is over and its last course done, and only then hands
 * NpcRouteMove a new speed and a target from PickTarget. restsUntil and nextCourse are world times
 * that carry this state between ticks.
 */
#include "npc/npc_auto_wander.h"

#include <algorithm>

#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/grid.h"
#include "engine/world.h"
#include "npc/npc_ship.h"
#include "world/grid_pathfinder.h"
#include "world/npc_route_move.h"

static const Registered<NpcAutoWander_UseShipRouteMove> registered;

static constexpr double rest = 2, longestCourse = 60;  // seconds

void NpcAutoWander_UseShipRouteMove::Fields(FieldVisitor& field) {
  field("minTravelDistanceWorld", minTravelDistanceWorld);
  field("maxWanderRadius", maxWanderRadius);
  field("maxTries", maxTries);
  field("npcFieldsPerSecond", npcFieldsPerSecond);
  field("npcSpeedMultiplier", npcSpeedMultiplier);
}

void NpcAutoWander_UseShipRouteMove::Rest() { restsUntil = GetWorld().time + rest; }

void NpcAutoWander_UseShipRouteMove::ServerTickWander() {
  const auto& ship = *Get<NpcShip>();
  auto& mover = *Get<NpcRouteMove>();
  const double now = GetWorld().time;
  // Each such tick pushes the rest forward, so the ship sets out no sooner than two seconds after
  // the fight.
  if (ship.isDead || ship.IsInCombat()) return Rest();
  const bool isAlone = !ship.IsMapAwake();
  // Ships that wake up together don't all set out together.
  if (std::exchange(wasAlone, isAlone) && !isAlone)
    restsUntil = std::max(restsUntil, now + GetWorld().random.Float(0.05f, 2));
  // A ship still under way keeps its course for up to 60 seconds; then it gets a new one, so a
  // ship that never arrives doesn't hang on to an old target.
  if (isAlone || now < restsUntil || (mover.IsMovingForVisual() && now < nextCourse)) return;
  nextCourse = now + longestCourse;
  mover.fieldsPerSecond = std::max(npcFieldsPerSecond, 0.f);
  mover.speedMultiplier = std::clamp(npcSpeedMultiplier, 0.1f, 10.f);
  mover.ServerSetTarget(PickTarget());
}

// Where there is no open water far enough away, the ship goes to whatever is nearest to the last
// try.
Vec2 NpcAutoWander_UseShipRouteMove::PickTarget() const {
  const auto& mover = *Get<NpcRouteMove>();
  const BoxCollider* sea = seaBounds ? seaBounds.Get() : mover.GetSeaBounds();
  const Grid* grid = GetWorld().FindFirst<Grid>();
  const Vec2 here = GetObject().Position().XY();
  // At least 1 more than the least distance, so that the box has room for places far enough away.
  const float radius = std::max(maxWanderRadius, minTravelDistanceWorld + 1);
  Vec2 low = here - Vec2{radius, radius}, high = here + Vec2{radius, radius};
  if (sea) {
    const Vec3 min = sea->WorldBounds().Min(), max = sea->WorldBounds().Max();
    // At x 10 with radius 28 and a sea from -20 to 20, x is drawn between -18 and 20.
    low = {std::max(low.x, min.x), std::max(low.y, min.y)};
    high = {std::min(high.x, max.x), std::min(high.y, max.y)};
  }
  Random& random = GetWorld().random;
  Vec2 target;
  for (int i = 0; i < std::max(maxTries, 1); ++i) {
    target = {random.Float(low.x, high.x), random.Float(low.y, high.y)};
    if (Distance(here, target) >= minTravelDistanceWorld &&
        !ServerGridPathfinder::IsBlocked(grid, mover.GetSeaBounds(), grid->At(target)))
      break;
  }
  return target;
}
