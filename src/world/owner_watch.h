#pragma once
#include "engine/cooldown.h"
#include "world/position_history.h"

class FieldVisitor;
class ShipRouteMove;

// Keeps the picture that a ship's owner has of it close to the truth. The owner reports where its
// client draws the ship; the server compares that with where the ship was at that moment, and puts
// the client right when it stays too far off.
class OwnerWatch {
 public:
  explicit OwnerWatch(ShipRouteMove& ship) : ship(ship) {}
  void Fields(FieldVisitor& field);

  void Tick();
  void OnReport(Vec2 drawnAt, double reportTime);
  void OnTeleported();
  void PutRight();  // at once

 private:
  // How far the report may be off the truth, in the world.
  float Tolerance(double reportAge) const;

  ShipRouteMove& ship;
  PositionHistory history;

  float tolerance = 0.35f;
  float patience = 0.75f;  // seconds; after a turn the client catches up by itself
  float reconcileInterval = 1.5f;

  double ignoreReportsUntil = 0, lastInStep = 0;
  Cooldown reconcile;
  uint32_t reconciles = 0;
};
