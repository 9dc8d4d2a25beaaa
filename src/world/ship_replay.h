#pragma once
#include <string_view>

#include "world/helm_link.h"
#include "world/sailing_route.h"

class FieldVisitor;
class ShipRouteMove;
struct ShipRouteUpdateMessage;

// Shows a ship's voyage on a client. The server sends where the ship is going, not where it is: the
// client sails the same route by itself, and continues with each new one where it meets the old. It
// closes the distance to the server's ship by sailing a little faster or slower.
class ShipReplay {
 public:
  explicit ShipReplay(ShipRouteMove& ship) : helm(ship), ship(ship) {}
  void Fields(FieldVisitor& field);

  void Tick(float seconds);
  bool IsRunning() const { return route.IsUnderWay(); }
  Vec2 Heading() const { return route.Heading(); }

  void OnRoute(const ShipRouteUpdateMessage& message);
  void OnStopCall(Vec2 finalPosition, std::string_view reason, int version);
  void OnReconcile(Vec2 position, uint32_t number);
  // Puts the ship where the server has it, and sails on from there.
  void StartAtServer(const ShipRouteUpdateMessage& message);

  // The server's next word puts the ship right at once.
  void ExpectResync() { expectsResync = true; }
  void Reset();                  // the ship was stopped or put elsewhere by force
  void SetGrace(float seconds);  // for which reconciles don't count
  void Rest(float seconds) { rest = std::max(rest, seconds); }

  HelmLink helm;

 private:
  void StartHere(const ShipRouteUpdateMessage& message);  // from where it is shown
  void Sail(float seconds);
  float CatchUp(float seconds);  // what it sails more in a frame, or less
  void RestWhereTold();
  void Halt(float restSeconds);
  void Settle(float seconds);

  ShipRouteMove& ship;
  SailingRoute route;
  float idleSnapDistance = 3;  // of other players' ships
  int lastVersion = -1;
  uint32_t lastReconcile = 0;
  float rest = 0;  // seconds for which a ship that has stopped is left where it is
  Vec2 drift;      // that it makes meanwhile, to where it belongs
  float late = 0;  // seconds by which it is behind the server's ship
  bool expectsResync = false;
  double nextLookAhead = 0, graceEnd = 0;
};
