#pragma once
#include <span>
#include <string_view>

#include "engine/cooldown.h"
#include "net/transport.h"
#include "world/sailing_route.h"

class Connection;
class FieldVisitor;
class ShipRouteMove;

// Sails a ship along its route on the server and tells the clients: the route when it begins, the
// next cells once a second, and the place of the ship about once a second.
class ShipVoyage {
 public:
  explicit ShipVoyage(ShipRouteMove& ship) : ship(ship) {}
  void Fields(FieldVisitor& field);

  void Begin(Cell from, std::span<const Cell> route);
  void Stop(std::string_view reason);
  void Tick(float seconds);
  const SailingRoute& Route() const { return route; }

  // To all observers unless there is a receiver.
  void SendRoute(int maxCells, Connection* receiver = nullptr, Channel channel = Channel::Reliable);
  void SendStop(std::string_view reason, Connection* receiver = nullptr);

 private:
  void Sail(float seconds);
  void TellPosition();
  void TellInterest();

  ShipRouteMove& ship;
  SailingRoute route;

  float heartbeatInterval = 1;  // seconds since the route was sent; 0 = none
  int heartbeatCells = 64;
  int heartbeatsPerFrame = 4;  // of all ships together
  float interestDistance = 1.2f;

  int routeVersion = 0;
  Cooldown heartbeat, telling;
  Vec2 lastInterestPosition;
};
