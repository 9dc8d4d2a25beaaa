#include "world/ship_route_move.h"

#include "world/edge_spawn_safety.h"
#include "world/sea_test.h"

namespace {

TEST(Probe, Voyage) {
  Sea sea;
  World& own = sea.Join();
  World& other = sea.Join();
  sea.StepFor(1);
  ShipRouteMove& ship = sea.ServerShip(own);
  const Cell start = ship.GetWorld().FindFirst<Grid>()->At(Sea::PlaceOf(ship));
  Vec2 target = ship.GetWorld().FindFirst<Grid>()->Center(start + Cell{10, -10});
  sea.Click(own, target);
  const double begin = sea.time;
  double worstOwn = 0, worstOther = 0, leap = 0, end[3] = {};
  Vec2 before[2] = {Sea::PlaceOf(sea.OwnShip(own)), Sea::PlaceOf(*sea.ShipSeenBy(other, own))};
  sea.StepFor(6, [&] {
    Vec2 truth = Sea::PlaceOf(ship);
    Vec2 seen[2] = {Sea::PlaceOf(sea.OwnShip(own)), Sea::PlaceOf(*sea.ShipSeenBy(other, own))};
    worstOwn = std::max<double>(worstOwn, Distance(seen[0], truth));
    worstOther = std::max<double>(worstOther, Distance(seen[1], truth));
    for (int i : {0, 1}) leap = std::max<double>(leap, Distance(seen[i], before[i]));
    before[0] = seen[0], before[1] = seen[1];
    if (!end[0] && truth == target) end[0] = sea.time - begin;
    if (!end[1] && seen[0] == target) end[1] = sea.time - begin;
    if (!end[2] && seen[1] == target) end[2] = sea.time - begin;
  });
  printf("own %f other %f leap %f end %f %f %f\n", worstOwn, worstOther, leap, end[0], end[1],
         end[2]);
}

}  // namespace
