/*
 * Counts down in one coroutine per client and calls `leave` if the ship has stayed calm to the
 * end. Begin halts or parks the ship, breaks off the client's earlier countdown and starts Run,
 * which ends with `leave`, with `brokenOff`, or without a word when the player is gone. All
 * CalmCountdown objects share one map per world, so an entry's `kind` tells whose countdown it is.
 */
#include "world/calm_countdown.h"

#include <unordered_map>

#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/world.h"
#include "net/connection.h"
#include "world/ship_route_move.h"

static constexpr int looksPerSecond = 4;
static constexpr double secondsBetweenLooks = 1.0 / looksPerSecond;

namespace {
struct Countdown {
  const CalmCountdown* kind;
  CalmCountdown::Tell tell;
  RoutineHandle routine;
};
const PerWorld<std::unordered_map<ConnectionId, Countdown>> running;
}  // namespace

void CalmCountdown::Begin(Connection& client, Tell tell, Leave leave) {
  auto& ship = *client.Player()->Get<ShipRouteMove>();
  if (auto* repair = ship.Get<ShipRepairSystem>()) repair->CancelRepairFromServer();
  const bool isParking = parksMovingShip && ship.netMoving &&
                         ship.ServerTryStartParkingMove(parkingCells, parkingSearchRadius);
  if (!isParking) ship.ForceStopAllMovement();
  // Finished countdowns stay in the map until this sweep. What is extracted below is therefore
  // still running, and only such a one is told that it was broken off.
  std::erase_if(*running, [](const auto& entry) { return !entry.second.routine.IsRunning(); });
  if (auto other = running->extract(client.id)) {
    other.mapped().routine.Stop();
    other.mapped().tell(client, brokenOff);
  }
  (*running)[client.id] = {this, tell, owner.Start(Run(client, tell, std::move(leave), isParking))};
}

bool CalmCountdown::IsRunning(const Connection& client) const {
  const auto found = running->find(client.id);
  return found != running->end() && found->second.kind == this && found->second.routine.IsRunning();
}

// Doesn't call `tell`: whoever stops a countdown this way has to inform the client.
bool CalmCountdown::Stop(const Connection& client) {
  if (!IsRunning(client)) return false;
  (*running)[client.id].routine.Stop();
  return true;
}

// The arguments are taken by value because they must outlive the waits. After each wait isHere
// comes first, since the other checks go through the client's player.
Routine CalmCountdown::Run(Ref<Connection> client, Tell tell, Leave leave, bool isParking) {
  const World& world = owner.GetWorld();
  const double start = world.time;
  // A player whose connection has closed leaves the ship behind.
  const auto isHere = [&] { return client && client->Player(); };
  const auto isMoving = [&] { return client->Player()->Get<ShipRouteMove>()->netMoving.Get(); };
  const auto hasFought = [&] { return PlayerHealth::GetLastFightTime(*client->Player()) > start; };
  const auto isCalm = [&] { return !isMoving() && !hasFought(); };

  // Movement is allowed only in this phase. A fight ends it early, and the calm check further down
  // then breaks the countdown off.
  if (isParking) {
    tell(*client, seconds);
    while (isMoving() && !hasFought() && world.time < start + parkingMaxWait) {
      co_await Seconds{secondsBetweenLooks};
      if (!isHere()) co_return;
    }
    client->Player()->Get<ShipRouteMove>()->ForceStopAllMovement();
  }
  double nextLook = world.time;
  for (int secondsLeft = seconds; secondsLeft > 0 && isCalm(); --secondsLeft) {
    tell(*client, secondsLeft);
    for (int look = 0; look < looksPerSecond && isCalm(); ++look) {
      // Looks follow a fixed timetable, so delays don't add up: if one comes 0.02 seconds late,
      // the next wait lasts 0.23 instead of 0.25.
      nextLook += secondsBetweenLooks;
      co_await Seconds{nextLook - world.time};
      if (!isHere()) co_return;
    }
  }
  // When two players are ready in the same frame, the second waits for another one and must stay
  // calm meanwhile.
  while (isCalm() && lastLeaveFrame == world.frame) {
    co_await NextFrame{};
    if (!isHere()) co_return;
  }
  if (!isCalm()) co_return tell(*client, brokenOff);
  lastLeaveFrame = world.frame;
  leave(*client);
}
