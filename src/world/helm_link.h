#pragma once
#include <cstdint>

#include "engine/vector.h"

class FieldVisitor;
class ShipRouteMove;

// The line between a player's client and the helm of its own ship: numbers the move commands,
// reports where the client draws the ship, and asks for the route anew when that got lost.
class HelmLink {
 public:
  explicit HelmLink(ShipRouteMove& ship) : ship(ship) {}
  void Fields(FieldVisitor& field);

  void Tick(float seconds);
  // Tells the server where to sail, again and again until it answers.
  void Order(Vec2 target);
  uint32_t OrdersSent() const { return order.number; }
  void OnAnswer(uint32_t number, bool accepted, Cell shipIsAt);

  // Asks where the ship is going, unless it did within `pause` seconds or still waits for an
  // answer.
  void AskForRoute(float pause);
  void AskForEverything();  // the answer puts the ship right at once
  void OnRouteAnswer() { isWaiting = false; }

  void Reset() { isWaiting = false, order.triesLeft = 0; }

 private:
  void Ask();
  void SendOrder();

  ShipRouteMove& ship;
  float freezeSeconds = 0.6f, secondsBetweenFreezes = 1, reportInterval = 0.1f, snapDistance = 1.2f;

  struct {
    Vec2 target;
    uint32_t number = 0, epoch = 0;
    int triesLeft = 0;  // until it is answered
    double nextTry = 0;
  } order;
  double lastFreeze = -999, nextReport = 0, lastAsked = 0;
  bool isWaiting = false;
};
